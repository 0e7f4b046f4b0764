/*
 * Shows one connector's permissions and lets the user tick scopes, save them or turn the connector
 * off. What is ticked comes from the granted scopes until the user changes something, then from a
 * local copy tied to that very extension object. Saving sends the full selection, waits for the
 * parent's reload and only then reports success.
 */
import type { HarnessConnectorReadiness, HarnessExtension } from "common/agent-runs";
import { Check } from "lucide-react";
import { useState } from "react";
import { Link } from "react-router";
import { api } from "@/core/api";
import { useAction } from "@/core/async";
import { Badge, Button, Checkbox, Notice, useToast } from "@/core/ui";
import { type ConnectorServiceKey, serviceAddress } from "../services";

const CONNECTOR_SCOPES: Record<string, string> = {
  "calendar.read": "读取日历",
  "task.read": "读取任务",
  "document.read": "读取文档",
  "minutes.read": "读取纪要",
  "calendar.write": "修改日历",
  "task.write": "修改任务",
  "mail.send": "发送邮件",
  "web.read": "读取网页",
};
/**
 * A scope missing from the table is shown by its raw name, so a new one still appears with a
 * checkbox.
 */
const connectorScopeLabel = (scope: string) => CONNECTOR_SCOPES[scope] ?? scope;

/**
 * Only connectors listed here can offer a link to a configuration panel; for other ids the lookup
 * gives undefined and the link is left out.
 */
const CONNECTOR_EXTENSION_SERVICES: Record<string, ConnectorServiceKey> = {
  "connector.feishu": "feishu",
  "connector.mail": "mail",
};

interface ExtensionEntryProps {
  extension: HarnessExtension;
  readiness: HarnessConnectorReadiness | undefined;
  /** Whether its grant verifies. */
  isValid: boolean;
  afterChange(): Promise<void>;
}

export function ExtensionEntry({ extension, readiness, isValid, afterChange }: ExtensionEntryProps) {
  const { id, label, scopes, granted_scopes = [] } = extension;
  const toast = useToast();
  const { run, isBusy } = useAction("连接器权限保存失败");
  // Ticks belong to the answer that they were made on: the next load drops them.
  const [ticks, setTicks] = useState<{ on: HarnessExtension; scopes: string[] }>();
  // Compares the objects and not their ids: a reload brings a new object with the same id, and the
  // granted scopes count again. With calendar.read granted, ticking task.read gives both; after a
  // reload the selection is whatever the server then grants.
  const selection = ticks?.on === extension ? ticks.scopes : granted_scopes;
  const isEnabled = extension.status === "enabled";
  // Without this adapter there are no checkboxes and no save button, but an enabled connector can
  // still be turned off.
  const hasChoices = extension.availability === "native_adapter";
  const isReady = readiness?.state === "ready";
  const service = CONNECTOR_EXTENSION_SERVICES[id];
  const saveLabel = isEnabled ? "保存权限" : "启用权限";

  // Starts from selection and not from ticks, so the first change keeps the scopes already
  // granted.
  const tick = (scope: string, isTicked: boolean) =>
    setTicks({
      on: extension,
      scopes: isTicked ? [...selection, scope] : selection.filter((each) => each !== scope),
    });

  const save = (enabled: boolean) =>
    run(async () => {
      // Turning the connector off sends an empty list, whatever is ticked at the time. If the call
      // fails, the lines below are skipped and the ticks stay.
      await api.ai.updateHarnessExtension(id, { enabled, scopes: enabled ? selection : [] });
      // Awaited inside run, so the reload counts as part of the saving and the success toast comes
      // after it.
      await afterChange();
      toast.success(label + (enabled ? "权限已保存" : "已停用"));
    });

  return (
    <article aria-label={label} className="space-y-3 border-line border-t p-4">
      <div className="flex items-start gap-3">
        <div className="min-w-0 flex-1">
          <h3 className="font-medium">{label}</h3>
          <p className="text-muted text-sm">{readiness?.message || "连接状态暂时无法确认"}</p>
        </div>
        <Badge tone={isEnabled ? "success" : "plain"}>{isEnabled ? "已启用" : "未启用"}</Badge>
      </div>
      {hasChoices && (
        <div className="flex flex-wrap gap-x-5 md:gap-y-2">
          {scopes.map((scope) => (
            <Checkbox
              key={scope}
              checked={selection.includes(scope)}
              disabled={isBusy}
              onChange={(isTicked) => tick(scope, isTicked)}
            >
              {connectorScopeLabel(scope)}
            </Checkbox>
          ))}
        </div>
      )}
      {!isValid && <Notice tone="warning">授权记录需要重新确认，请保存一次当前范围。</Notice>}
      <div className="flex flex-wrap items-center gap-2 text-sm">
        {hasChoices && (
          <Button disabled={isBusy || selection.length === 0} onClick={() => save(true)}>
            {isBusy ? "保存中…" : saveLabel}
          </Button>
        )}
        {isEnabled && (
          <Button kind="danger" disabled={isBusy} onClick={() => save(false)}>
            停用
          </Button>
        )}
        {service && !isReady && (
          <Link to={serviceAddress(service)} className="ml-auto text-accent hover:underline max-md:py-3">
            去配置连接 →
          </Link>
        )}
        {isReady && (
          <span className="ml-auto flex items-center gap-1 text-success">
            <Check size={14} />
            连接就绪
          </span>
        )}
      </div>
    </article>
  );
}
