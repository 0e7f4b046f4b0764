import { afterEach, beforeEach, expect, test } from "vitest";
import { startBackend } from "../../testing";
import { answerOf, itemsOf, openThread } from "../testing";

let server: ReturnType<typeof startBackend>;
let me: ReturnType<typeof server.enter>;
let thread: Awaited<ReturnType<typeof openThread>>;

beforeEach(async () => {
  server = startBackend(new Date(2026, 4, 4, 10));
  me = server.enter("alice");
  thread = await openThread(server, me);
  // One title is the beginning of the other: 交房租 fits the first exactly, while 房租 fits both and
  // must be answered with a question.
  await me("POST /todos", { title: "交房租", due_date: "2026-05-03" });
  await me("POST /todos", { title: "交房租押金", due_date: "2026-05-09" });
});
afterEach(() => server.close());

test("the status names the script, and the way to the settings only for administrators", async () => {
  const status = {
    ready: true,
    readOnly: false,
    model: "演示脚本（非 AI）",
    scripted: true,
    webSearch: { configured: false },
  };
  // `toEqual` compares whole objects, so bob's answer fails the test if it carries a settings path
  // too.
  expect((await me("GET /agent-workspace/status")).body).toEqual({ ...status, settingsPath: "/admin/ai" });
  expect((await server.enter("bob")("GET /agent-workspace/status")).body).toEqual(status);
});

test.each([
  ["添加待办：买牛奶", "GET /todos?tag=Agent", [{ title: "买牛奶", due_date: null }]],
  [
    "添加待办 明天下午3点 交报告 #工作 提前1小时提醒",
    "GET /todos?tag=工作",
    [{ title: "交报告", due_date: "2026-05-05", due_time: "15:00", reminder: "1h" }],
  ],
  ["完成待办 交房租", "GET /todos?completed=true", [{ title: "交房租" }]],
  ["记一下 雨天带伞 #生活", "GET /notes", [{ content: "雨天带伞 #生活", tags: ["生活"] }]],
  ["提醒我跟进 供应商报价", "POST /ai/followups/due/claim", [{ title: "供应商报价" }]],
])("“%s” writes the record", async (input, route, records) => {
  expect(answerOf(await thread.say(input))).toMatch(/^【演示】(已|将在)/);
  // A follow-up without a time is due at 09:00 the next day. One day on it is 10:00 on 5 May, so
  // the claim finds it.
  server.passTime(24 * 3_600_000);
  expect((await me(route)).body).toMatchObject(records);
});

test.each([
  ["供应商报价", "2026-05-05 09:00", "供应商报价"],
  ["后天下午3点 供应商报价", "2026-05-06 15:00", "供应商报价"],
  ["下周一 合同", "2026-05-11 09:00", "合同"],
  ["晚上8点给妈妈打电话", "2026-05-04 20:00", "给妈妈打电话"],
  ["今天的合同", "2026-05-04 10:00", "合同"],
  ["每周三 周报 #工作", "2026-05-06 09:00", "每周三 周报 #工作"],
])("a follow-up on “%s” comes at %s", async (line, due, title) => {
  // 今天的合同 would come at 09:00, which is already past, and so moves up to 10:00. A repeat has no
  // place in a follow-up, which is why the line with 每周三 keeps all its words as the title.
  expect(answerOf(await thread.say(`提醒我跟进 ${line}`))).toContain(`将在 ${due} 提醒你跟进「${title}」`);
});

test.each([
  ["写一首诗", /还没有设置 AI 模型.*- 添加待办/s],
  ["完成待办 房租", /有几项待办都符合/],
  ["完成待办 遛狗", /没有找到待办「遛狗」/],
  ["在飞书创建任务 周报", /没有完成：.*连接器/],
])("“%s” changes nothing, and says why", async (input, answer) => {
  const before = (await me("GET /todos")).body;
  expect(answerOf(await thread.say(input, { approvalMode: "full_access" }))).toMatch(answer);
  expect((await me("GET /todos")).body).toEqual(before);
});

test("the day's agenda has today's occurrences and what is overdue, with these as its sources", async () => {
  // The first event repeats on Mondays and so falls on 4 May. The second falls on Tuesdays, and
  // the third ends at the very minute in which today begins, so neither may appear.
  for (const event of [
    { title: "周会", start_time: "2026-04-27T09:00", repeat_rule: "weekly" },
    { title: "周二的课", start_time: "2026-04-28T09:00", repeat_rule: "weekly" },
    { title: "昨晚的电影", start_time: "2026-05-03T22:00", end_time: "2026-05-04T00:00" },
  ]) {
    await me("POST /calendar-events", event);
  }
  const run = await thread.say("今天有什么安排？");
  expect(answerOf(run)?.match(/^- .*/gm)).toEqual(["- 周会（2026-05-04 09:00）", "- 交房租（2026-05-03）"]);
  const [task] = itemsOf(run, "result")[0]?.result.resources ?? [];
  expect(task).toMatchObject({ label: "交房租", url: `/todos?todo=${task?.id}`, available: true });

  // The same run is read again after the deletion: its source keeps the label but is no longer
  // available.
  await me(`DELETE /todos/${task?.id}`);
  expect(itemsOf(await thread.last(), "result")[0]?.result.resources).toMatchObject([
    { label: "交房租", available: false },
    { label: "周会", available: true },
  ]);
});

test("a search goes through all rooms, for this user alone", async () => {
  await me("POST /notes", { content: "房租涨了" });
  // Bob's note has the searched word too, so it would turn up if the search crossed accounts.
  await server.enter("bob")("POST /notes", { content: "别人的房租" });
  const sources = itemsOf(await thread.say("查找 房租"), "result")[0]?.result.resources;
  expect(sources?.map(({ label }) => label)).toEqual(["房租涨了", "交房租押金", "交房租"]);
});

test.each([
  ["日历", "/calendar"],
  ["待办", "/todos"],
  ["待办清单", "/todos"],
  ["邮箱", "/mail"],
  ["读书", "/reading"],
  ["知识整理", "/knowledge"],
])("the page %s is opened by its name", async (name, path) => {
  expect(itemsOf(await thread.say(`打开${name}`), "action")).toMatchObject([
    { capability: "navigate_to", result: { data: { action: "navigate", path } } },
  ]);
});

test("a plan is kept in one item, and a failure keeps its words", async () => {
  // The script sends its plan three times. One item must be left, with the last state of both
  // steps.
  expect(itemsOf(await thread.say("演示计划"), "plan")).toMatchObject([
    { steps: [1, 2].map((number) => ({ number, status: "completed" })) },
  ]);
  expect(await thread.say("演示失败")).toMatchObject({
    status: "failed",
    items: [{ type: "user_request" }, { type: "agent_message" }, { type: "error" }],
  });
});
