import type { Locator, Page } from "@playwright/test";
import { plusDays, toLocalDateText } from "common/days";
import type { Account, Backend } from "./backend";
import { connectMailbox, threadRows } from "./webmail";

/** An address, what shows that its page stands with its data, and what the page asks for again and again. */
export type Place = [address: string, shown: string | ((page: Page) => Locator), polls?: string[]];

export const landmark = (page: Page, [, shown]: Place) =>
  (typeof shown === "string" ? page.getByText(shown).visible() : shown(page)).first();

const heading = (name: string) => (page: Page) => page.getByRole("heading", { name, exact: true });
const TASK_POLLS = [
  "todos",
  "todos/tags",
  "todo-lists",
  "todo-list-folders",
  "todo-sections",
  "calendar-events",
];

/** Gives an account something in every module. Each of the records that a search can find has "地图" in it. */
export async function furnish(backend: Backend, account: Account) {
  const user = account.user.id;
  const add = async (path: string, body: object) =>
    (await backend.call<{ id: number }>(account, path, body)).id;
  // Whatever the day: the task is overdue, the event shows, and the anniversary is too far off for a reminder.
  const todo = await add("/todos", { title: "买地图", due_date: "2020-01-01" });
  const event = await add("/calendar-events", {
    title: "地图展",
    start_time: "2020-01-01T09:00",
    repeat_rule: "daily",
  });
  const note = await add("/notes", { content: "地图要防水的" });
  const cloudNote = await add("/cloud-notes", { title: "地图清单", content: "先画海岸线" });
  await add("/habits", { name: "晨跑" });
  await add("/anniversaries", { title: "搬家", date: plusDays(toLocalDateText(new Date()), -180) });
  await backend.lever("weread", { user });
  await backend.lever("knowledge", { user, sources: 1, pages: 1 });
  await connectMailbox(backend, account, "walker");
  await backend.lever("mail/deliver", { user, subject: "地图已寄出", text: "三天后送到" });
  const [mail] = await backend.call<{ id: number }[]>(account, "/mail/emails?search=地图");

  const places: Place[] = [
    ["/agent", "现在由一段演示脚本回答"],
    ["/todos?view=all", "买地图", TASK_POLLS],
    ["/matrix", "买地图"],
    ["/calendar", "地图展", ["calendar-events", "todos"]],
    ["/notes", "地图要防水的"],
    [`/cloud-notes?note=${cloudNote}`, "先画海岸线", ["cloud-notes/state"]],
    ["/knowledge", "资料 1"],
    ["/knowledge-bases", "样例知识库"],
    ["/reading", "江一苇"],
    ["/anniversaries", "搬家", ["anniversaries"]],
    ["/habits", "晨跑", ["habits"]],
    ["/usage-insights", (page) => page.getByRole("main").getByRole("switch")],
    ["/passwords", "还没有设置密码库"],
    ["/mail/inbox", (page) => threadRows(page.getByTitle("邮箱功能").contentFrame())],
    ["/mail/assistant", (page) => page.locator("[data-mail-id]")],
    [`/mail/email/${mail?.id}`, heading("地图已寄出")],
    ["/settings", heading("设置")],
    [`/cloud-notes/article?note=${cloudNote}`, "先画海岸线", ["cloud-notes/state"]],
  ];
  return { places, todo, event, note };
}

export const ADMINISTRATION: Place[] = [
  ["/admin/dashboard", heading("最近注册")],
  ["/admin/usage", heading("使用汇总")],
  ["/admin/users", (page) => page.getByRole("button", { name: /删除/ })],
  ["/admin/ai", heading("当前使用")],
  ["/admin/skills", heading("Harness 审计健康")],
];
