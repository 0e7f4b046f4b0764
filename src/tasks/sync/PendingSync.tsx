import { CloudUpload, X } from "lucide-react";
import { useRef } from "react";
import { IconButton, MobileSheet, Popover, useIsMobile } from "@/core/ui";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { PendingChange } from "./PendingChange";

/**
 * The number of changes that wait for the network, and the panel with them. Nothing while none waits. It opens by
 * itself on a conflict, so exactly one must stand on the page at every width.
 */
export function PendingSync() {
  const store = useTasksStore();
  const ops = useTasks((state) => state.offlineOps);
  const isOpen = useTasks((state) => state.pendingPanelOpen);
  const isPhone = useIsMobile();
  // There an open task covers the page, and a sheet over it would take the keyboard from under the typing hand.
  const isCovered = useTasks((state) => state.selectedTodoId !== null) && isPhone;
  const button = useRef<HTMLButtonElement>(null);
  if (ops.length === 0) return null;

  const close = () => store.setState({ pendingPanelOpen: false });
  const changes = (
    <ul>
      {ops.map((op) => (
        <PendingChange key={op.key} op={op} />
      ))}
    </ul>
  );

  return (
    <>
      <button
        ref={button}
        type="button"
        title="查看待同步修改和失败原因"
        aria-label={`${ops.length} 条待同步修改，查看详情`}
        aria-expanded={isOpen}
        className="inline-flex h-6 shrink-0 items-center gap-1 rounded-md px-1.5 text-warning text-xs tabular-nums hover:bg-warning-soft active:brightness-95 max-md:h-11 max-md:min-w-11 max-md:justify-center"
        onClick={() => store.setState({ pendingPanelOpen: !isOpen })}
      >
        <CloudUpload size={14} aria-hidden="true" />
        {ops.length}
      </button>
      {isOpen && isPhone && !isCovered && (
        <MobileSheet title="待同步修改" bottomSheet onClose={close}>
          {changes}
        </MobileSheet>
      )}
      {isOpen && !isPhone && (
        <Popover anchor={button} label="待同步修改" className="w-80" onClose={close}>
          <header className="flex items-center py-1.5 pr-1.5 pl-3">
            <h2 className="flex-1 font-medium text-sm">待同步修改</h2>
            <IconButton size="sm" label="关闭待同步详情" onClick={close}>
              <X size={14} />
            </IconButton>
          </header>
          {changes}
        </Popover>
      )}
    </>
  );
}
