import type { FeishuAutomation, FeishuCliStatus, FeishuSyncStatus } from "../records";
import { get, post, put } from "./calls";

export const feishu = {
  cliStatus: () => get<FeishuCliStatus>("/feishu/cli/status", { cache: "no-store" }),
  cliModules: () => get<{ modules: unknown[]; enabled: string[] }>("/feishu/cli/modules"),
  saveCliModules: (enabled: string[]) => put<{ enabled: string[] }>("/feishu/cli/modules", { enabled }),
  cliSetupStart: () => post<{ verification_url: string }>("/feishu/cli/setup/start"),
  cliAuthStart: () => post<{ verification_url: string }>("/feishu/cli/auth/start"),
  cliAuthComplete: () => post<{ name: string }>("/feishu/cli/auth/complete"),

  calendarAutomation: () => get<FeishuAutomation>("/feishu/automation/calendar"),
  saveCalendarAutomation: (settings: object) =>
    put<FeishuAutomation>("/feishu/automation/calendar", settings),
  syncCalendarNow: () => post<FeishuSyncStatus>("/feishu/automation/calendar/sync"),
  taskAutomation: () => get<FeishuAutomation>("/feishu/automation/tasks"),
  saveTaskAutomation: (settings: object) => put<FeishuAutomation>("/feishu/automation/tasks", settings),
  syncTasksNow: () => post<FeishuSyncStatus>("/feishu/automation/tasks/sync"),
};
