import type { StandIn } from "./stand-ins";

export interface FeishuCliStatus extends StandIn {
  /** The user's own app exists. */
  configured: boolean;
  authorized: boolean;
  name?: string;
  app_id?: string;
  setup_pending?: boolean;
  setup_error?: string | null;
}

export interface FeishuModule {
  id: string;
  label: string;
  description: string;
  direction: "read_only" | "two_way";
}

export interface FeishuModuleSelection {
  modules: FeishuModule[];
  enabled: string[];
}

/** How the last synchronisation of an automation ended. An absent count is 0. */
export interface FeishuSyncStatus {
  last_sync_at?: string;
  last_error?: string;
  created?: number;
  updated?: number;
  pushed?: number;
  skipped_access_denied?: number;
}

export interface FeishuAutomation {
  enabled: boolean;
  interval_minutes: number;
  status: FeishuSyncStatus;
}

export interface FeishuCalendarAutomation extends FeishuAutomation {
  past_days: number;
  future_days: number;
}

export interface FeishuTaskAutomation extends FeishuAutomation {
  include_completed: boolean;
}

/** Where collected material is filed. */
export interface FilingTarget {
  target_space: "personal" | "work";
  target_section: string;
}

export interface WeChatCollectorPreferences extends FilingTarget {
  auto_compile: boolean;
}

export interface WeChatCollectorStatus extends StandIn {
  configured: boolean;
  /** "wecom_archive" has two assistants; any other is one customer-service conversation. */
  channel: string;
  account_name: string;
  account_qr_url?: string;
  contact_url?: string;
  callback_url?: string;
  callback_path: string;
  todo_assistant: { configured: boolean; account_name: string; contact_url?: string };
  binding: { bound: boolean; wechat_id_hint: string; bound_at?: string };
  preferences: WeChatCollectorPreferences;
  safe_mode: boolean;
}

export interface WeChatBindingCode {
  code: string;
  /** The whole line that the user sends to an assistant. */
  command: string;
  expires_at: string;
}

export interface WeChatArticleServiceStatus {
  available: boolean;
  error?: string;
}

export interface WeChatCollectedItem {
  id: number;
  status: "received" | "processing" | "collected" | "review" | "failed";
  draft_title: string;
  source_title: string;
  source_preview: string;
  error: string;
  created_at: string;
}

export interface DouyinCollectorStatus extends StandIn {
  ready: boolean;
  message: string;
  mode: string;
}

export interface DouyinSyncRequest extends FilingTarget {
  /** As it was pasted, perhaps several share texts. */
  content: string;
  auto_compile: boolean;
}

export interface DouyinSyncResult {
  total: number;
  created: number;
  skipped: number;
  failed: number;
  errors: string[];
}
