/** Records of how the client is used. They say which module and when, never what stands in it. */

export interface UsageSettings {
  enabled: boolean;
  retention_days: number;
  /** Changes when the history is deleted: what was recorded before counts no more. */
  generation: number;
}

export interface UsageEvent {
  /** Made by the client, so that a batch sent twice counts once. */
  id: string;
  /** The module's key. */
  module: string;
  /** The module was opened, used for a while, or one of its controls was pressed. */
  action: "view" | "active" | "click";
  /** ISO 8601 in UTC. */
  occurred_at: string;
  /** 1 to 15, on "active" alone. */
  duration_seconds?: number;
}

/** Tells the tracker, on the window, to read the settings again. */
export const SETTINGS_CHANGED = "usage-settings-changed";

/** In days. */
export const USAGE_PERIODS = [7, 30, 90] as const;

/** "1,234.5" */
export const formatFigure = (value: number) => value.toLocaleString("zh-CN", { maximumFractionDigits: 1 });

export interface UsageFigures {
  active_minutes: number;
  visits: number;
  /** Clicks. */
  actions: number;
  /** Writes that the server took. */
  service_operations: number;
}

export interface UsageSummary extends UsageFigures {
  active_days: number;
  module_switches: number;
  /** A day or an instant; on personal reports alone. */
  recorded_since?: string;
  /** These three are on aggregate reports alone. */
  active_users?: number;
  recording_users?: number;
  recorded_users?: number;
}

export interface UsageModuleStat extends UsageFigures {
  module: string;
  label: string;
  share_percent: number;
}

export interface UsageDailyStat extends UsageFigures {
  date: string;
}

export interface UsageInsight {
  id: string;
  kind: "improve" | "strength" | "observe";
  title: string;
  evidence: string;
  suggestion: string;
}

export interface UsageReport {
  days: number;
  start_date: string;
  end_date: string;
  time_zone: string;
  scope?: "aggregate";
  summary: UsageSummary;
  /** The largest share first. */
  modules: UsageModuleStat[];
  /** Every day of the period, today last. */
  daily: UsageDailyStat[];
  insights: UsageInsight[];
  notes?: string[];
}
