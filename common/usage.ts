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
