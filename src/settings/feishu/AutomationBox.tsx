/*
 * Draws the frame shared by the automations: a heading with the on/off switch, the settings passed
 * as children, and a last line with the outcome of the latest sync beside a button to sync now. It
 * keeps no state and reports actions through control, the object that useAutomation returns.
 */
import type { FeishuAutomation } from "common/connectors";
import { RefreshCw } from "lucide-react";
import type { ReactNode } from "react";
import { Button, classes, Switch } from "@/core/ui";

interface AutomationBoxProps {
  title: string;
  text: string;
  /** What the last synchronisation did. */
  counts: string;
  syncLabel: string;
  /**
   * Saving disables both the switch and the sync button, while a running sync only marks its own
   * button busy and leaves the switch usable.
   */
  control: {
    automation: FeishuAutomation;
    change(patch: { enabled: boolean }): unknown;
    sync(): unknown;
    isSaving: boolean;
    isSyncing: boolean;
  };
  children: ReactNode;
}

export function AutomationBox({ title, text, counts, syncLabel, control, children }: AutomationBoxProps) {
  const { automation, change, sync, isSaving, isSyncing } = control;
  // An automation without a status falls back to an empty object and reads as not yet synced. An
  // error takes the place of the time and counts, even when last_sync_at is set.
  const { last_error, last_sync_at } = automation.status ?? {};
  const outcome = last_sync_at
    ? `上次同步：${new Date(last_sync_at).toLocaleString("zh-CN")} · ${counts}`
    : "尚未同步";

  return (
    <section aria-label={title} className="space-y-3 p-4">
      <div className="flex items-start gap-4">
        <div className="min-w-0 flex-1">
          <h4 className="font-medium">{title}</h4>
          <p className="text-muted text-sm">{text}</p>
        </div>
        <Switch
          aria-label={title}
          checked={automation.enabled}
          disabled={isSaving}
          onChange={(enabled) => change({ enabled })}
        />
      </div>
      {children}
      <div className="flex items-center gap-3">
        <p className={classes("min-w-0 flex-1 text-sm", last_error ? "text-danger" : "text-faint")}>
          {last_error ? `上次同步失败：${last_error}` : outcome}
        </p>
        <Button icon={<RefreshCw size={14} />} busy={isSyncing} disabled={isSaving} onClick={() => sync()}>
          {isSyncing ? "同步中…" : syncLabel}
        </Button>
      </div>
    </section>
  );
}
