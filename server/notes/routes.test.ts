import type { QuickNote, QuickNoteVersion } from "common/notes";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createSessions } from "../core/sessions";
import { startBackend } from "../testing";

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

let server: ReturnType<typeof startBackend>;
let me: ReturnType<typeof server.enter>;
beforeEach(() => {
  server = startBackend(new Date(2026, 2, 10, 9, 30, 15));
  me = server.enter("chenyu");
});
afterEach(() => server.close());

async function write(content: string, fields: Partial<QuickNote> = {}): Promise<QuickNote> {
  const { body } = await me("POST /notes", { content, ...fields });
  server.passTime(MINUTE);
  return body;
}
const found = async (query: string): Promise<string[]> =>
  (await me(`GET /notes?${encodeURI(query)}`)).body.map(({ content }: QuickNote) => content);

test("the stream comes in pages, pinned notes first, then the newest", async () => {
  const [first] = [await write("一"), await write("二"), await write("三"), await write("四")];
  expect(first).toMatchObject({ created_at: "2026-03-10 09:30:15", revision: 1, deleted_at: null, tags: [] });
  expect((await me(`POST /notes/${first?.id}/pin`)).body).toMatchObject({ pinned: true, revision: 1 });
  const page = async (offset: number) => {
    const { body } = await me(`GET /notes?sort=created_desc&paged=true&offset=${offset}&page_size=3`);
    return [body.items.map(({ content }: QuickNote) => content), body.hasMore];
  };
  expect([await page(0), await page(3)]).toEqual([
    [["一", "四", "三"], true],
    [["二"], false],
  ]);
});

test.each([
  ["search=Plan 周报", ["乙 周报 plan #读书/小说", "甲 plan 周报"]],
  ['search=  "plan 周报" ', ["甲 plan 周报"]],
  ["search=“周报 plan”", ["乙 周报 plan #读书/小说"]],
  ['search="周报 p', ["乙 周报 plan #读书/小说"]],
  ["search=周三下午", ["丁 周三\u200a下午"]],
  ['search="周三\u200a下午"', ["丁 周三\u200a下午"]],
  ["search=明天下午 见议程第2页", ["戊 明天**下午3点**开会，见[议程](https://a.cn)第2页"]],
  ["search=1381234", []],
  ["tag=读书", ["乙 周报 plan #读书/小说"]],
  ["tag=读", []],
  ["is_daily=true&daily_date=2026-03-09", ["丙"]],
  ["is_daily=true&daily_date=2026-03-10", []],
])("the stream filtered by %s", async (query, expected) => {
  await write("甲 plan 周报");
  await write("乙 周报 plan #读书/小说");
  await write("丙", { is_daily: true, daily_date: "2026-03-09" });
  // Of "周三~~下午~~", struck through by the button, when its signs are deleted again.
  await write("丁 周三\u200a下午");
  await write("戊 明天**下午3点**开会，见[议程](https://a.cn)第2页");
  await write("己 138****1234");
  expect(await found(query)).toEqual(expected);
});

test("a stale change is refused with the whole note; pins and the trash make no change stale", async () => {
  const { id, revision } = await write("旧 #家", { tags: ["家"] });
  await me(`POST /notes/${id}/pin`);
  await me(`DELETE /notes/${id}`);
  expect([await found(""), await found("trash=true")]).toEqual([[], ["旧 #家"]]);

  const saved = await me(`PUT /notes/${id}`, { content: "新", tags: ["新"], expected_revision: revision });
  expect(saved.body).toMatchObject({ content: "新", tags: ["新"], revision: 2, pinned: true });
  expect(saved.body.deleted_at).toBe("2026-03-10 09:31:15");
  const stale = await me(`PUT /notes/${id}`, { created_at: "2026-01-02 03:04", expected_revision: revision });
  expect(stale).toMatchObject({ status: 409, body: { error: expect.any(String), current: saved.body } });

  await me(`POST /notes/${id}/restore`);
  const moved = await me(`PUT /notes/${id}`, { created_at: "2026-01-02T03:04", expected_revision: 2 });
  expect(moved.body).toMatchObject({ created_at: "2026-01-02 03:04:00", content: "新", deleted_at: null });
  expect((await me(`PUT /notes/${id}`, { created_at: "2026-02-31 03:04" })).status).toBe(400);
  expect((await server.enter("linmo")(`GET /notes/${id}`)).status).toBe(404);
});

test("a note from a journey keeps its hour there, and its place in the stream also when that is corrected", async () => {
  const away = server.client(me.token, "America/Los_Angeles");
  await write("收拾行李");
  const { id, created_at } = (await away("POST /notes", { content: "海边" })).body;
  expect(created_at).toBe(
    new Date(2026, 2, 10, 9, 31, 15).toLocaleString("sv", { timeZone: "America/Los_Angeles" }),
  );
  server.passTime(2 * MINUTE);
  await write("回到家");
  const minuteLater = new Date(Date.parse(`${created_at}Z`) + MINUTE).toISOString().slice(0, 16);
  for (const corrected of [minuteLater, "2026-03-10 09:33"]) {
    await me(`PUT /notes/${id}`, { created_at: corrected });
    expect(await found("")).toEqual(["回到家", "海边", "收拾行李"]);
  }
});

test("every earlier text stays, comes back with its tags, and old ones are thinned out by age", async () => {
  const { id } = await write("一 #甲", { tags: ["甲"] });
  const save = async (content: string) => {
    await me(`PUT /notes/${id}`, { content, tags: [] });
    server.passTime(MINUTE);
  };
  const versions = async (): Promise<QuickNoteVersion[]> => (await me(`GET /notes/${id}/history`)).body;
  const texts = async () => (await versions()).map(({ content }) => content);
  await save("二");
  await save("二");
  await save("三");
  expect(await texts()).toEqual(["二", "一 #甲"]);

  const first = (await versions()).at(-1);
  expect(first?.created_at).toBe("2026-03-10 09:30:15");
  const restored = await me(`POST /notes/${id}/history/${first?.id}/restore`);
  expect(restored.body).toMatchObject({ content: "一 #甲", tags: ["甲"], revision: 5 });
  expect(await texts()).toEqual(["三", "二", "一 #甲"]);

  const other = await write("别处");
  expect((await me(`POST /notes/${other.id}/history/${first?.id}/restore`)).status).toBe(404);

  server.passTime(DAY);
  for (const content of ["四", "四五", "四五六"]) await save(content);
  server.passTime(DAY);
  await save("七");
  // Of a text that only grew the last state stays; what was overwritten stays for a month.
  expect(await texts()).toEqual(["四五六", "一 #甲", "三", "二", "一 #甲"]);
  server.passTime(31 * DAY);
  // The sign-in is over by now.
  me = Object.assign(server.client(createSessions(server.backend).open(me.userId, true)), me);
  await save("八");
  expect(await texts()).toEqual(["七", "四五六", "一 #甲"]);
});

test("linked notes show each other, follow-ups their origin; neither note changes", async () => {
  const [origin, friend, alike] = [
    await write("起点 #产品", { tags: ["产品"] }),
    await write("朋友"),
    await write("同类 #产品", { tags: ["产品"] }),
  ];
  await me(`POST /notes/${origin.id}/connections`, { target_note_id: friend.id });
  await me(`POST /notes/${friend.id}/connections`, { target_note_id: origin.id });
  const next = await me(`POST /notes/${origin.id}/follow-ups`, { content: "后来 #产品", tags: ["产品"] });
  server.passTime(MINUTE);
  await me(`POST /notes/${origin.id}/follow-ups`, { content: "再后来", tags: [] });

  const connections = async (id: number) => {
    const { body } = await me(`GET /notes/${id}/connections`);
    return Object.fromEntries(
      Object.entries(body).map(([key, notes]) => [key, (notes as QuickNote[]).map(({ content }) => content)]),
    );
  };
  expect(await connections(origin.id)).toEqual({
    sources: [],
    related: ["朋友"],
    follow_ups: ["再后来", "后来 #产品"],
    suggestions: ["同类 #产品"],
  });
  expect(await connections(friend.id)).toMatchObject({ related: ["起点 #产品"] });
  expect(await connections(next.body.id)).toMatchObject({ sources: ["起点 #产品"] });
  expect((await me(`GET /notes/${origin.id}`)).body.revision).toBe(1);

  await me(`DELETE /notes/${friend.id}`);
  await me(`DELETE /notes/${alike.id}`);
  expect(await connections(origin.id)).toMatchObject({ related: [], suggestions: [] });
  const refused = await me(`POST /notes/${origin.id}/connections`, { target_note_id: origin.id });
  expect(refused.status).toBe(400);
});

test("a note sent again under its key is made once, and no answer tells the key", async () => {
  const send = async (path: string, body: object, key = "key-of-one-device") => {
    const headers = { Authorization: `Bearer ${me.token}`, "Idempotency-Key": key };
    return (await server.app.request(path, { method: "POST", headers, body: JSON.stringify(body) })).json();
  };
  const note = await send("/api/notes", { content: "重发 #产品" });
  await send("/api/todos", { title: "同一个键" });
  expect(await send("/api/notes", { content: "重发 #产品" })).toEqual(note);
  const { body } = await me(`GET /notes/${(await write("同类 #产品")).id}/connections`);
  expect(body.suggestions).toEqual([note]);
  expect(JSON.stringify(body)).not.toContain("key-of-one-device");

  const thinkOn = (content: string) => send(`/api/notes/${note.id}/follow-ups`, { content }, "another");
  expect(await thinkOn("后来")).toEqual(await thinkOn("后来"));
  await thinkOn("后来又想");
  const { follow_ups } = (await me(`GET /notes/${note.id}/connections`)).body;
  expect(follow_ups).toMatchObject([{ content: "后来又想" }]);
});

test("a note sent again takes the words added since, but undoes no edit and follows none into the trash", async () => {
  const headers = { Authorization: `Bearer ${me.token}`, "Idempotency-Key": "lost" };
  const send = async (content: string): Promise<QuickNote> => {
    const body = JSON.stringify({ content });
    return (await server.app.request("/api/notes", { method: "POST", headers, body })).json();
  };
  const { id } = await send("买牛奶 #家");
  expect(await send("买牛奶和面包 #采购")).toMatchObject({
    id,
    content: "买牛奶和面包 #采购",
    tags: ["采购"],
  });
  expect((await me(`GET /notes/${id}/history`)).body).toMatchObject([{ content: "买牛奶 #家" }]);

  await me(`PUT /notes/${id}`, { content: "别处改过" });
  expect(await send("买牛奶和面包 #采购")).toMatchObject({ id, content: "别处改过" });

  await me(`DELETE /notes/${id}`);
  const again = await send("买牛奶、面包和米");
  expect((await me("GET /notes")).body).toEqual([again]);
});

test("a long row of versions is thinned out to its end", async () => {
  const { id } = await write("字");
  for (let length = 2; length <= 50; length++) await me(`PUT /notes/${id}`, { content: "字".repeat(length) });
  server.passTime(120 * MINUTE);
  await me(`PUT /notes/${id}`, { content: "完" });
  expect((await me(`GET /notes/${id}/history`)).body).toMatchObject([{ content: "字".repeat(50) }]);
});

test("the review brings other notes each time, within its filters; this day in earlier years stands apart", async () => {
  const at = async (created_at: string, content: string) => {
    const note = await write(content);
    await me(`PUT /notes/${note.id}`, { created_at });
  };
  await at("2024-03-10 08:00", "两年前 #家");
  await at("2025-03-10 08:00", "去年今天 #工作/周报");
  await at("2026-02-01 08:00", "上月 #家/孩子");
  await at("2026-01-01 08:00", "元旦 #工作");
  await write("刚才 #家");

  const review = async (query: string) => {
    const { body } = await me(`GET /notes/review?${query}`);
    const texts = (notes: QuickNote[]) => notes.map(({ content }) => content);
    return { ...body, queue: texts(body.queue), onThisDay: texts(body.onThisDay) };
  };
  const recent = await review("months=6&limit=8");
  expect(recent.onThisDay).toEqual(["去年今天 #工作/周报", "两年前 #家"]);
  expect(recent.queue.slice(0, 2).sort()).toEqual(["上月 #家/孩子", "元旦 #工作"]);
  expect(recent.queue[2]).toBe("刚才 #家");
  expect((await review("months=0&limit=8&tag=家&exclude_tag=家/孩子")).queue).toEqual([
    "两年前 #家",
    "刚才 #家",
  ]);
  expect((await review("months=0&limit=2")).queue).toHaveLength(2);
  expect(await review("tag=没有")).toEqual({ queue: [], random: null, onThisDay: [] });

  let last = 0;
  for (let turn = 0; turn < 6; turn++) {
    const { random } = await review("months=0&limit=1&exclude_tag=工作");
    expect(random.id).not.toBe(last);
    last = random.id;
  }
});

test("statistics count by local day, and a day without a note yet does not end the row", async () => {
  for (const [day, content] of [
    ["2026-03-09", "#家 #工作/周报"],
    ["2026-03-08", "#工作"],
    ["2026-03-08", "又一条"],
    ["2026-02-27", "上月"],
  ]) {
    const note = await write(content ?? "");
    await me(`PUT /notes/${note.id}`, { created_at: `${day} 00:10` });
  }
  const { body } = await me("GET /notes/stats");
  expect(body).toMatchObject({ total: 4, monthCount: 3, streak: 2, tagCount: 3 });
  expect(body.heatmap).toContainEqual({ date: "2026-03-08", count: 2 });
  expect(body.topTags[0]).toEqual({ name: "工作", count: 2 });
});

test("a note carries its first thousand tags, found here or sent, and keeps all of its text", async () => {
  const tags = Array.from({ length: 1001 }, (_, index) => `签${index}`);
  const content = tags.map((tag) => `#${tag}`).join(" ");
  const kept = { content, tags: tags.slice(0, 1000) };
  const note = await write(content);
  expect(note).toMatchObject(kept);
  expect((await me(`PUT /notes/${note.id}`, { tags })).body).toMatchObject(kept);
});
