/*
 * Shows a note while the tasks are offline, or once a refresh has gone on long enough to notice.
 */
import { CloudOff } from "lucide-react";
import { Spinner } from "@/core/ui";
import { useTasks } from "../../state/TasksProvider";
import { useLasting } from "./useLasting";

export function LoadStatus() {
  const loadState = useTasks((state) => state.loadState);
  // Runs before the offline return because hooks must not be skipped; quick refreshes end without
  // a flicker.
  const isSlow = useLasting(loadState === "refreshing");
  if (loadState === "offline")
    return (
      <span className="flex items-center gap-1 text-warning text-xs">
        <CloudOff size={12} aria-hidden="true" />
        离线数据
      </span>
    );
  return (
    isSlow && (
      <span className="flex items-center gap-1 text-faint text-xs">
        <Spinner size={12} label="正在同步" />
        正在同步
      </span>
    )
  );
}
