/*
 * Shows a collapsible block in which the user decides what the AI may reach through each
 * connector. Nothing is read until the block is both shown and open; then extensions, their
 * readiness and the validity of their grants are joined into one entry each. ExtensionEntry does
 * the editing and calls back through afterChange, which reads everything again before telling the
 * parent.
 */
import { ChevronDown, RefreshCw } from "lucide-react";
import { useState } from "react";
import { api, fresh } from "@/core/api";
import { useLoad } from "@/core/async";
import { IconButton, Notice, Spinner } from "@/core/ui";
import { ExtensionEntry } from "./ExtensionEntry";

/**
 * A failed check counts as an invalid grant, so one broken audit call marks its own entry and does
 * not reject the whole list.
 */
const verifies = (id: string) =>
  fresh(() => api.ai.verifyHarnessExtensionAudit(id)).then(
    ({ valid }) => valid,
    () => false,
  );

async function readEntries() {
  const [extensions, readiness] = await fresh(() =>
    Promise.all([api.ai.listHarnessExtensions(), api.ai.getHarnessConnectorReadiness()]),
  );
  // Only enabled connectors have their grant verified, all at the same time; the others count as
  // valid without a call. An extension with no matching readiness record gets undefined, which its
  // entry shows as an unconfirmed state.
  return Promise.all(
    extensions
      .filter(({ kind }) => kind === "connector")
      .map(async (extension) => ({
        extension,
        readiness: readiness.find(({ extension_id }) => extension_id === extension.id),
        isValid: extension.status !== "enabled" || (await verifies(extension.id)),
      })),
  );
}

interface ConnectorPermissionsEditorProps {
  /** While a service's panel shows, the block only remembers whether it was open. */
  isShown: boolean;
  onPermissionsChanged?(): unknown;
}

/**
 * isOpen lives here and not in the details element, so it outlasts the time in which isShown is
 * false and nothing is rendered.
 */
export function ConnectorPermissionsEditor({
  isShown,
  onPermissionsChanged,
}: ConnectorPermissionsEditorProps) {
  const [isOpen, setOpen] = useState(false);
  const { data, isLoading, error, reload } = useLoad("permissions", readEntries, {
    failure: "连接器权限读取失败",
    enabled: isOpen && isShown,
  });
  // Has to stay below the hooks, which React needs to run in the same order on each render.
  if (!isShown) return null;

  // The entry waits for both steps before its own success toast, so the list is read again before
  // the parent is told.
  async function afterChange() {
    await reload();
    await onPermissionsChanged?.();
  }

  return (
    <details
      open={isOpen}
      onToggle={(event) => setOpen(event.currentTarget.open)}
      className="group overflow-hidden rounded-lg border border-line"
    >
      <summary className="flex h-11 list-none items-center gap-2 px-4 font-medium -outline-offset-2 transition-colors hover:bg-panel">
        AI 使用权限
        <span className="flex-1 font-normal text-faint text-xs">按需展开</span>
        <ChevronDown size={14} className="text-muted transition-transform group-open:rotate-180" />
      </summary>
      <section aria-label="AI 连接权限" className="border-line border-t">
        <header className="flex items-start gap-3 p-4">
          <div className="min-w-0 flex-1">
            <h2 className="font-semibold text-lg">允许 AI 访问的内容</h2>
            <p className="text-muted text-sm">
              连接服务后，在这里选择 AI
              可用的范围。每次任务仍需单独选择连接器，外部操作遵守当前任务的审批设置。
            </p>
          </div>
          <IconButton label="刷新连接器权限" disabled={isLoading} onClick={reload}>
            <RefreshCw size={15} />
          </IconButton>
        </header>
        {error && (
          <Notice tone="danger" className="mx-4 mb-4">
            {error}
          </Notice>
        )}
        {/* The entries stay through a reload, so that saving one moves nothing. */}
        <div hidden={Boolean(error)} className="relative min-h-16">
          {data?.map((entry) => (
            <ExtensionEntry key={entry.extension.id} {...entry} afterChange={afterChange} />
          ))}
          {isLoading && (
            <p
              role="status"
              className="absolute inset-0 flex items-center justify-center gap-2 bg-page/70 text-muted text-sm"
            >
              <Spinner size={14} />
              读取权限中…
            </p>
          )}
        </div>
      </section>
    </details>
  );
}
