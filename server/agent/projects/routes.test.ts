import { afterEach, beforeEach, expect, test } from "vitest";
import { startBackend } from "../../testing";

let server: ReturnType<typeof startBackend>;
let me: ReturnType<typeof server.enter>;
let project: string;

beforeEach(async () => {
  server = startBackend();
  me = server.enter("alice");
  project = (await me("POST /agent-workspace/projects", { name: " 改版 " })).body.id;
});
afterEach(() => server.close());

test("counts and names follow a conversation into a project and out of it", async () => {
  const context = { metadata: { skillId: null, connectorIds: ["connector.web"] } };
  const thread = (await me("POST /agent-workspace/threads", { context, projectId: project })).body;
  expect(thread).toMatchObject({
    projectId: project,
    runs: [],
    context: { ...context, project: { name: " 改版 " } },
  });
  expect((await me("GET /agent-workspace/projects")).body).toMatchObject([{ threadCount: 1 }]);

  const moved = await me(`PUT /agent-workspace/threads/${thread.id}/project`, { projectId: null });
  expect([moved.body.projectId, moved.body.context]).toEqual([null, context]);
  expect((await me(`GET /agent-workspace/projects/${project}`)).body.threadCount).toBe(0);
  expect((await server.enter("bob")("POST /agent-workspace/threads", { projectId: project })).status).toBe(
    404,
  );
});

test.each([
  [{ name: "  " }, "项目名称不能为空"],
  [{ name: "长".repeat(101) }, "项目名称最多 100 个字"],
  [{ name: "改版", instructions: "长".repeat(8001) }, "项目说明最多 8000 个字"],
])("a project is refused, case %#", async (fields, error) => {
  expect(await me(`PUT /agent-workspace/projects/${project}`, fields)).toMatchObject({
    status: 400,
    body: { error },
  });
});

test("a project that is sent again under its key is made once, with its latest texts", async () => {
  const headers = { Authorization: `Bearer ${me.token}`, "Idempotency-Key": "one-dialog" };
  for (const instructions of ["答得短", "答得详细"]) {
    const body = JSON.stringify({ name: "搬家", instructions });
    await server.app.request("/api/agent-workspace/projects", { method: "POST", headers, body });
  }
  expect((await me("GET /agent-workspace/projects")).body).toMatchObject([
    { name: "搬家", instructions: "答得详细" },
    { name: " 改版 " },
  ]);
});

test("a link is made once, from the record itself, and can be undone after that is gone", async () => {
  const links = `/agent-workspace/projects/${project}/resources`;
  const note = (await me("POST /notes", { content: "访谈要点\n很多" })).body;
  const foreign = (await server.enter("bob")("POST /notes", { content: "别人的" })).body;
  expect((await me(`POST ${links}`, { type: "note", id: `${foreign.id}` })).status).toBe(404);

  const name = { type: "note", id: `${note.id}` };
  await me(`POST ${links}`, { ...name, label: "假的", url: "https://example.com" });
  expect((await me(`POST ${links}`, name)).body.resources).toEqual([
    { ...name, label: "访谈要点", kind: "随手记", url: `/notes?note=${note.id}`, available: true },
  ]);
  await me(`DELETE /notes/${note.id}`);
  expect((await me(`GET /agent-workspace/projects/${project}`)).body.resources).toMatchObject([
    { label: "访谈要点", available: false },
  ]);
  expect((await me(`DELETE ${links}/note/${note.id}`)).body).toMatchObject({
    resourceCount: 0,
    resources: [],
  });
});

test("resources are searched in title and content, in pages, without the trash", async () => {
  for (let count = 0; count < 52; count++)
    await me("POST /todos", { title: `任务 ${count}`, description: "预算" });
  await me(`DELETE /todos/${(await me("POST /todos", { title: "旧预算" })).body.id}`);
  const page = async (query: string) => (await me(`GET /agent-workspace/project-resources?${query}`)).body;

  const first = await page("type=todo&q=预算&offset=0");
  expect([first.items.length, first.hasMore]).toEqual([50, true]);
  expect(await page("type=todo&q=预算&offset=50")).toMatchObject({
    items: [{ label: "任务 1", excerpt: expect.stringContaining("预算") }, { label: "任务 0" }],
    hasMore: false,
  });
  expect(await page("type=reading_book&q=&offset=0")).toEqual({ items: [], hasMore: false });
});

test.each([
  [
    "cloud_note",
    "cloud-notes",
    { title: "复盘", content: "## 做法\n- 先看**事实**\n- [ ] 约会议" },
    "做法 先看事实 约会议",
  ],
  [
    "note",
    "notes",
    { content: "![](/uploads/a.png)\n[议程](https://a.cn/a_(b))：找 138****1234" },
    "议程：找 138****1234",
  ],
  [
    "calendar_event",
    "calendar-events",
    { title: "站会", start_time: "2030-01-01T09:00", repeat_rule: "daily" },
    "开始：2030-01-01 09:00 重复：每天",
  ],
  ["habit", "habits", { name: "晨跑", frequency: "custom:1,3" }, "今日 0/1，连续 0 天（周一、周三）"],
])("the excerpt of a %s is in the user's words", async (type, family, record, excerpt) => {
  await me(`POST /${family}`, record);
  const { items } = (await me(`GET /agent-workspace/project-resources?type=${type}`)).body;
  expect(items[0].excerpt).toBe(excerpt);
});
