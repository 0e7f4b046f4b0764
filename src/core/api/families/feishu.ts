import type {
  FeishuCalendarAutomation,
  FeishuCliStatus,
  FeishuModuleSelection,
  FeishuSyncStatus,
  FeishuTaskAutomation,
} from "common/connectors";
import { FRESH, get, post, put } from "./calls";

export const feishu = {
  cliStatus: () => get<FeishuCliStatus>("/feishu/cli/status", FRESH),
  cliModules: () => get<FeishuModuleSelection>("/feishu/cli/modules"),
  saveCliModules: (enabled: string[]) => put<{ enabled: string[] }>("/feishu/cli/modules", { enabled }),
  cliSetupStart: () => post<{ verification_url: string }>("/feishu/cli/setup/start"),
  cliAuthStart: () => post<{ verification_url: string }>("/feishu/cli/auth/start"),
  cliAuthComplete: () => post<{ name: string }>("/feishu/cli/auth/complete"),

  calendarAutomation: () => get<FeishuCalendarAutomation>("/feishu/automation/calendar"),
  saveCalendarAutomation: (settings: object) =>
    put<FeishuCalendarAutomation>("/feishu/automation/calendar", settings),
  syncCalendarNow: () => post<FeishuSyncStatus>("/feishu/automation/calendar/sync"),
  taskAutomation: () => get<FeishuTaskAutomation>("/feishu/automation/tasks"),
  saveTaskAutomation: (settings: object) => put<FeishuTaskAutomation>("/feishu/automation/tasks", settings),
  syncTasksNow: () => post<FeishuSyncStatus>("/feishu/automation/tasks/sync"),
};
