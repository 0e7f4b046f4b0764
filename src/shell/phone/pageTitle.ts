import type { TodoList } from "common/tasks";
import { MOBILE_NAV_MODULES, moduleAtPath } from "@/core/navigation";

const PAGES_WITHOUT_MODULE: Record<string, string> = {
  "/settings": "设置",
  "/usage-insights": "使用习惯分析",
  "/integrations": "连接器",
  "/mail/assistant": "邮箱 AI 助手",
};

const TODO_VIEWS = new Map([
  ["today", "今天"],
  ["tomorrow", "明天"],
  ["week", "未来 7 天"],
  ["all", "全部任务"],
  ["overdue", "已逾期"],
  ["completed", "已完成"],
]);

/** The title of a page in the app bar. The task page starts with `defaultView` when its address names no view. */
export function pageTitle(
  path: string,
  query: URLSearchParams,
  lists: readonly TodoList[],
  defaultView: string,
): string {
  const ownTitle = PAGES_WITHOUT_MODULE[path];
  if (ownTitle) return ownTitle;
  // A single mail stands beside the module's own address, not below it.
  if (path.startsWith("/mail/")) return "邮箱";
  if (path !== "/todos") return moduleAtPath(MOBILE_NAV_MODULES, path)?.label ?? "Agent";

  const calendar = query.get("calendar");
  if (calendar) return calendar === "feishu" ? "飞书" : "日历订阅";
  const tag = query.get("tag");
  if (tag) return `# ${tag}`;
  const listId = Number(query.get("list"));
  if (listId) return lists.find((list) => list.id === listId)?.name ?? "我的清单";
  return TODO_VIEWS.get(query.get("view") ?? defaultView) ?? "待办";
}
