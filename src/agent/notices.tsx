import { Link } from "react-router";
import { Notice } from "@/core/ui";
import { isOwnPath } from "./rules/address";
import { useAgentState, useAgentStore } from "./state/store";

function ModelSettingsLink() {
  const path = useAgentState((state) => state.runtimeStatus?.settingsPath);
  if (!isOwnPath(path)) return "请联系管理员完成配置";
  return (
    <Link className="whitespace-nowrap text-accent underline underline-offset-2" to={path}>
      打开模型设置
    </Link>
  );
}

/** Says on the landing that no model answers. Its place is kept, so that the composer does not jump. */
export function ScriptNote() {
  const isScripted = useAgentState((state) => state.runtimeStatus?.scripted);
  return (
    <p className="min-h-12 text-balance text-center text-muted text-sm">
      {isScripted && (
        <>
          还没有设置 AI 模型，现在由一段演示脚本回答，试试“今天有什么安排”。
          <ModelSettingsLink />
        </>
      )}
    </p>
  );
}

/** What keeps the workspace from working: no usable model, or the last failure. */
export function Notices() {
  const { refresh } = useAgentStore();
  const status = useAgentState((state) => state.runtimeStatus);
  const error = useAgentState((state) => state.error ?? state.loadError);
  return (
    <>
      {status?.ready === false && (
        <Notice
          role="status"
          tone="warning"
          title={status.reason === "credential_unavailable" ? "模型凭据需要重新保存" : "模型服务尚未配置"}
        >
          配置完成后即可继续对话。
          <ModelSettingsLink />
        </Notice>
      )}
      {error && (
        <Notice
          tone="danger"
          // A long conversation is read at its end.
          className="sticky top-2 z-10"
          onRetry={refresh}
        >
          {error}
        </Notice>
      )}
    </>
  );
}
