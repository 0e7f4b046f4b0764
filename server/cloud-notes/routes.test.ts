/*
 * Runs the cloud note routes through requests against one backend that the tests share. A fresh
 * account signs in before each test, so one test's notes do not show up in another's lists, while
 * the clock that passTime moves runs on. The helpers unwrap response bodies, and the tests then
 * compare titles, revisions, versions and the state signature to see what a request changed.
 * Requests are awaited one after another, because the expected revision numbers and the order of
 * versions depend on that sequence.
 */
import type { CloudNote, CloudNotebook, CloudNoteVersion } from "common/cloud-notes";
import { afterAll, beforeEach, expect, test } from "vitest";
import { AGENT_TOOLS } from "../agent-tools";
import { createSessions } from "../core/sessions";
import { startBackend } from "../testing";

/**
 * Months count from zero here, so this is 4 May at nine in the morning, local time.
 */
const server = startBackend(new Date(2026, 4, 4, 9));
afterAll(server.close);
let me: ReturnType<typeof server.enter>;
let accounts = 0;
beforeEach(() => {
  me = server.enter(`writer${accounts++}`);
});

const MINUTE = 60_000;
/**
 * Gives back the body without the status, so a refusal would come through as an error body. Tests
 * that care about the status call me directly.
 */
const read = async (path: string) => (await me(`GET /cloud-notes${path}`)).body;
const post = async (path: string, body = {}) => (await me(`POST /cloud-notes${path}`, body)).body;
const make = (fields: Partial<CloudNote> = {}): Promise<CloudNote> => post("", fields);
const titlesOf = (notes: CloudNote[]) => notes.map(({ title }) => title);
const titles = async (query: string) => titlesOf((await read(`?${query}`)).notes);
const versions = async (id: number) =>
  (await read(`/${id}/history`)).map(({ content }: CloudNoteVersion) => content);

test("filters and search narrow the notes, and never the counts beside them", async () => {
  await make({ title: "周会", content: "Alpha 项目 进度", notebook: "工作", tags: ["复盘"] });
  // The searched words stand behind 500 other characters, beyond what a summary shows, and in the
  // reverse order of the first note's. That is why the quoted phrase below finds 周会 and not this
  // note.
  await post(`/${(await make({ title: "游记", content: `${"长".repeat(500)}进度 项目` })).id}/mark`);
  // A note in the trash with the same tag: it may turn up under trash=true, and must not count for
  // the tag.
  await me(`DELETE /cloud-notes/${(await make({ title: "旧稿", tags: ["复盘"] })).id}`);

  // Unquoted words must all occur, though in any order and in different fields: alpha is in the
  // content of 周会, whatever its case, and the other word is in its title.
  for (const [query, expected] of Object.entries({
    "search=alpha 周会": ["周会"],
    "search=项目 进度": ["游记", "周会"],
    'search="项目 进度"': ["周会"],
    "search=tag:复盘": ["周会"],
    "search=is:marked 进度": ["游记"],
    "notebook=工作": ["周会"],
    "tag=复盘&trash=true": ["旧稿"],
    "marked=true": ["游记"],
  })) {
    // A plus sign in a query string is read as a space. The second argument names the failing
    // query in the report.
    expect(await titles(query.replaceAll(" ", "+")), query).toEqual(expected);
  }
  // The limit cuts the list to one note while total still counts both. The content shrinks from
  // over 500 characters to the 200 of SUMMARY_LENGTH.
  expect(await read("?summary=true&limit=1")).toMatchObject({
    notes: [{ content: "长".repeat(200), body_loaded: false }],
    total: 2,
  });
  // The search matches nothing, yet the counts stay those of the whole account. The tag counts 1
  // and not 2, because 旧稿 is in the trash.
  expect(await read("?search=没有")).toMatchObject({
    notebooks: [{ name: "我的笔记", count: 1 }, { name: "每日笔记", count: 0 }, { count: 1 }],
    tags: [{ name: "复盘", count: 1 }],
    marked_count: 1,
  });
  // The excerpt has to be taken from around the match, since the first 500 characters do not
  // contain it.
  expect((await read("/note-options?search=进度"))[0].content).toContain("进度 项目");

  await make({ title: "安排", content: `${"长".repeat(500)}明天**下午3点**开会` });
  // The bold marks split these words in the stored text, so the search has to look at the text
  // without its Markdown.
  expect(await titles("search=明天下午")).toEqual(["安排"]);
  expect((await read("/note-options?search=明天下午"))[0].content).toContain("明天下午3点开会");
});

// Each list is wrapped once more, so that test.each hands it over whole as one argument. In the
// first case 二十一 gives 2 × 10 + 1 = 21 and 一百零二 gives 102, while 一些想法 has no number and comes
// last. In the second, 1.2 becomes [1, 2] and stands before [1, 10].
test.each([
  [["第二章", "第十章", "第12章", "第二十一章", "第一百零二章", "一些想法"]],
  [["1.2 起", "1.10 承", "2 转", "三、合", "后记"]],
  [["第一卷 第九章", "第一卷 第十章", "第二卷 第一章"]],
])("a notebook is listed and exported in the order %j", async (inOrder) => {
  // The first title is created last, so neither the order of creation nor its reverse matches the
  // expected one.
  for (const title of [...inOrder.slice(1), inOrder[0]]) await make({ title, content: "文", notebook: "书" });
  expect(await titles("notebook=书&sort=smart")).toEqual(inOrder);
  expect((await read("/export?notebook=书")).content).toBe(
    inOrder.map((t) => `# ${t}\n\n文\n`).join("\n---\n\n"),
  );
});

test("a stale save is refused with the whole note, and a new text never keeps the old HTML", async () => {
  const { id } = await make({ content: "旧", content_html: "<p>旧</p>", tags: ["甲"] });
  // Sends a text without HTML. The note goes from revision 1 to 2, which makes the next save,
  // still expecting 1, a stale one.
  await me(`PUT /cloud-notes/${id}`, { content: "新", expected_revision: 1 });
  expect(await me(`PUT /cloud-notes/${id}`, { content: "迟", expected_revision: 1 })).toMatchObject({
    status: 409,
    body: { current: { content: "新", content_html: "", tags: ["甲"], revision: 2, body_loaded: true } },
  });
});

test("steady writing leaves few versions, and what was cut out is among them", async () => {
  const { id } = await make();
  let content = "";
  // Three hours of writing, one save a minute. The save after the loop then cuts 180 characters
  // down to one.
  for (let save = 0; save < 180; save++) {
    content += "字";
    await me(`PUT /cloud-notes/${id}`, { content });
    server.passTime(MINUTE);
  }
  await me(`PUT /cloud-notes/${id}`, { content: "字" });
  const kept = await versions(id);
  // The newest version comes first, and it must be the full text as it was just before the cut.
  expect(kept[0]).toBe(content);
  // The bounds leave room for changes to the thinning: 11 to 19 versions pass, whereas one for
  // each of the 181 saves would not.
  expect(kept.length).toBeGreaterThan(10);
  expect(kept.length).toBeLessThan(20);
});

test("versions are kept on after the clock was set back", async () => {
  const { id } = await make({ content: "一" });
  const day = 24 * 60 * MINUTE;
  server.passTime(day);
  await me(`PUT /cloud-notes/${id}`, { content: "二" });
  // Sets the clock to ten minutes after the note was made, which is 23 hours and 50 minutes before
  // the save of 二. A wait counted from that save would look far from over, yet 二 must be kept.
  server.passTime(10 * MINUTE - day);
  await me(`PUT /cloud-notes/${id}`, { content: "三" });
  expect(await versions(id)).toEqual(["二", "一"]);
});

test("what another device, another tab or a restore replaces is kept for good", async () => {
  // A second session of the same account has another token, and writerOf hashes the Authorization
  // header, so its saves count as another writer's.
  const phone = server.client(createSessions(server.backend).open(me.userId, true));
  const { id } = await make({ content: "一", content_html: "<p>一</p>" });
  await me(`PUT /cloud-notes/${id}`, { content: "电脑" });
  await phone(`PUT /cloud-notes/${id}`, { content: "手机" });
  // The note is at revision 3 by now, so this save is refused. The next one sends no expected
  // revision and goes through, and 手机 must be kept although the same device wrote it.
  await phone(`PUT /cloud-notes/${id}`, { content: "另一页", expected_revision: 1 });
  await phone(`PUT /cloud-notes/${id}`, { content: "另一页" });
  // The list runs from new to old, so the last entry is the text the note was created with.
  // Restoring it is itself a change: creation, three accepted saves and the restore make revision
  // 5.
  const first = (await read(`/${id}/history`)).at(-1);
  expect(await post(`/${id}/history/${first.id}/restore`)).toMatchObject({
    content_html: "<p>一</p>",
    revision: 5,
  });
  // Two days later the versions could have been thinned out. Those replaced by another writer or
  // by the restore have to be there still.
  server.passTime(2 * 24 * 60 * MINUTE);
  await me(`PUT /cloud-notes/${id}`, { content: "后来" });
  expect(await versions(id)).toEqual(["一", "另一页", "手机", "电脑", "一"]);
});

test("renaming and deleting a notebook raise each of its notes by one, also in the trash", async () => {
  const book = await post("/notebooks", { name: "书" });
  const { id } = await make({ notebook: "书" });
  await me(`DELETE /cloud-notes/${id}`);
  // Deleting a second time must not raise the revision: creation, one delete, the rename and the
  // restore add up to the 4 expected below.
  await me(`DELETE /cloud-notes/${id}`);
  await me(`PUT /cloud-notes/notebooks/${book.id}`, { name: "新书" });
  expect(await post(`/${id}/restore`)).toMatchObject({ notebook: "新书", revision: 4 });
  await me(`DELETE /cloud-notes/notebooks/${book.id}`);
  expect(await read(`/${id}`)).toMatchObject({ notebook: "我的笔记", revision: 5 });
});

test("order and groups last, and other devices learn of each change", async () => {
  const signatures = new Set([(await read("/state")).signature]);
  const noticed = async <T>(change: Promise<T>) => {
    const result = await change;
    // The size on the left is taken before add runs, so the check passes when the signature
    // differs from all those seen so far, not just from the last one.
    expect(signatures.size + 1).toBe(signatures.add((await read("/state")).signature).size);
    return result;
  };
  const group = await noticed(post("/notebook-groups", { name: "工作" }));
  const book = await noticed(post("/notebooks", { name: "书" }));
  const [mine] = (await read("")).notebooks;
  const notebooks = [book, mine].map(({ id }) => ({ id, group_id: group.id }));
  // Puts 书 in front and asks for both notebooks to join the group. The result below shows that
  // 我的笔记 moves in the order but stays without a group.
  await noticed(post("/notebooks/reorder", { notebooks, groups: [group] }));
  const shelf = async () =>
    (await read("")).notebooks.map(({ name, group_id }: CloudNotebook) => [name, group_id]);
  expect(await shelf()).toEqual([
    ["书", group.id],
    ["我的笔记", null],
    ["每日笔记", null],
  ]);
  await noticed(me(`DELETE /cloud-notes/notebook-groups/${group.id}`));
  // Deleting the group keeps its notebook, in the same place and with no group.
  expect((await shelf())[0]).toEqual(["书", null]);
  const { id } = await noticed(make());
  await noticed(post(`/${id}/mark`));
  await noticed(me(`PUT /cloud-notes/${id}`, { title: "题" }));
  await noticed(me(`DELETE /cloud-notes/${id}`));
  // With no change in between, the signature must be a known one. If it differed on every read,
  // the checks in noticed would prove nothing.
  expect(signatures).toContain((await read("/state")).signature);
});

test("bad input and strangers are refused in Chinese and change nothing", async () => {
  const { id } = await make({ content: "文", notebook: "书" });
  // A save over the first text leaves a version, whose id a stranger tries to restore below.
  await me(`PUT /cloud-notes/${id}`, { content: "改" });
  const [version] = await read(`/${id}/history`);
  const todo = (await me("POST /todos", { title: "校对" })).body;
  // The signature is compared as well as the list, so a write that leaves the list looking the
  // same would still be noticed.
  const before = [await read(""), await read("/state")];
  const [mine, , book] = before[0].notebooks;
  const stranger = server.enter("stranger");
  const theirs = (await stranger("POST /cloud-notes", {})).body.id;
  // The array is built first, so all the requests have been answered before the first check. Some
  // inputs are bad in one detail: 2026-02-30 has the form of a date but is no day, and the padded
  // 书 is a taken name once trimmed.
  for (const answer of [
    await me(`PUT /cloud-notes/${id}`, { content: 5, notebook: "新" }),
    await me("POST /cloud-notes/today", { date: "2026-02-30" }),
    await me("POST /cloud-notes/notebooks", { name: " 书 " }),
    await me("POST /cloud-notes/notebook-groups", { name: " " }),
    await me(`PUT /cloud-notes/notebooks/${book.id}`, { name: "每日笔记" }),
    await me(`DELETE /cloud-notes/notebooks/${mine.id}`),
    await me("POST /cloud-notes/notebooks/reorder", { notebooks: [book, { id: mine.id, group_id: id }] }),
    await me(`POST /cloud-notes/${id}/history/${id}/restore`),
    await stranger(`GET /cloud-notes/${id}`),
    await stranger(`PUT /cloud-notes/${id}`, { content: "" }),
    await stranger(`DELETE /cloud-notes/notebooks/${book.id}`),
    await stranger("POST /cloud-notes/notebooks/reorder", { notebooks: [book], groups: [] }),
    await stranger(`DELETE /cloud-notes/${id}`),
    await stranger(`GET /cloud-notes/${id}/history`),
    await stranger(`GET /cloud-notes/${id}/links`),
    await stranger(`POST /cloud-notes/${id}/knowledge`, {}),
    await stranger(`POST /cloud-notes/${theirs}/history/${version.id}/restore`),
    await stranger(`POST /cloud-notes/${theirs}/links`, { type: "todo", target_id: todo.id }),
  ]) {
    expect([400, 404]).toContain(answer.status);
    // Looks for at least one Han character, so the wording of a message can change freely.
    expect(answer.body.error).toMatch(/\p{Script=Han}/u);
  }
  expect([await read(""), await read("/state")]).toEqual(before);
});

test("a day has one note, also after its first came back from the trash", async () => {
  const day = { date: "2026-05-01" };
  const first = await post("/today", day);
  expect(await post("/today", day)).toMatchObject({ id: first.id, title: day.date, notebook: "每日笔记" });
  await me(`DELETE /cloud-notes/${first.id}`);
  const second = await post("/today", day);
  // Now two notes exist for the day. Asking again must give the one that took over, not the one
  // restored.
  await post(`/${first.id}/restore`);
  expect(second.id).not.toBe(first.id);
  expect((await post("/today", day)).id).toBe(second.id);
});

test("relations come from the links in the text and from shared tags", async () => {
  const target = await make({ title: "目标", tags: ["史"] });
  // One link leads to a note and one to an id that should not exist; the second must leave no
  // trace in outgoing.
  const note = await make({ content: `[[note:${target.id}|目标]] [[note:999999|无]]`, tags: ["史"] });
  await make({ title: "来源", content: `[[note:${note.id}]]` });
  // Inside a table the bar of a link is escaped with a backslash, and the link must still be
  // recognised.
  await make({ title: "表格", content: `| [[note:${note.id}\\|笔记]] |` });
  // The linked id is this note's with a zero added, so for note 12 it would be 120. Comparing just
  // the leading digits would wrongly list it as inbound.
  await make({ title: "同类", content: `[[note:${note.id}0|别的]]`, tags: ["史"] });
  const { outgoing, inbound, related } = await read(`/${note.id}/relations`);
  // 目标 shares the tag too, but is already listed as outgoing and is not repeated under related.
  expect([outgoing, inbound, related].map(titlesOf)).toEqual([["目标"], ["表格", "来源"], ["同类"]]);
});

test("a hand-off is out of date after an edit, and not after a mark", async () => {
  const { id } = await make({ content: "一" });
  expect(await read(`/${id}/knowledge`)).toBeNull();
  const { knowledge_item_id } = await post(`/${id}/knowledge`);
  await post(`/${id}/mark`);
  // Handing over an unchanged text again reports a duplicate. After the edit the same knowledge
  // item is updated, and no second one is made.
  expect(await post(`/${id}/knowledge`)).toMatchObject({ duplicate: true, up_to_date: true });
  await me(`PUT /cloud-notes/${id}`, { content: "二" });
  expect(await read(`/${id}/knowledge`)).toMatchObject({ up_to_date: false, source_note_revision: 1 });
  expect(await post(`/${id}/knowledge`)).toMatchObject({
    knowledge_item_id,
    updated: true,
    up_to_date: true,
  });
});

test("attachments keep their names, are their owner's alone, and are no programs", async () => {
  const { id } = await make();
  // Calls the app directly, because uploads send form data and downloads answer with raw bytes.
  // The default token is read at the time of the call.
  const call = (path: string, init: RequestInit = {}, token = me.token) =>
    server.app.request(`/api/cloud-notes${path}`, { ...init, headers: { Authorization: `Bearer ${token}` } });
  const upload = (name: string, type: string) => {
    const body = new FormData();
    body.set("file", new File(["内容"], name, { type }));
    return call(`/${id}/attachments`, { method: "POST", body });
  };
  // The file comes without a type, and is expected to be listed as text/plain.
  await upload("说明.md", "");
  await upload("资料.pdf", "application/pdf");
  expect((await upload("安装.exe", "application/x-msdownload")).status).toBe(400);
  const [pdf, ...others] = await read(`/${id}/attachments`);
  // Exactly one other entry also shows that the refused program was not stored. The size is 6
  // because each of the two characters takes three bytes in UTF-8.
  expect(others).toMatchObject([{ original_name: "说明.md", mime_type: "text/plain", size: 6 }]);

  const path = `/attachments/${pdf.id}/download`;
  const download = await call(path);
  expect([download.headers.get("Content-Type"), await download.text()]).toEqual(["application/pdf", "内容"]);
  // Another account gets the same 404 as for an attachment that has been deleted.
  expect((await call(path, {}, server.enter("reader").token)).status).toBe(404);
  await me(`DELETE /cloud-notes/attachments/${pdf.id}`);
  expect((await call(path)).status).toBe(404);
});

test("a list that was read before follows each kind of change", async () => {
  const { id } = await make({ title: "甲", notebook: "书" });
  await make({ title: "乙" });
  // This read comes before the changes, so a list kept from it would show up as stale in the loop.
  const book = (await read("")).notebooks.at(-1);
  // The steps build on one another and must run in this order. An empty object stands for 乙, which
  // is listed first and whose fields do not matter here.
  for (const [route, body, expected] of [
    [`PUT /cloud-notes/${id}`, { tags: ["雾"] }, { tags: [{ name: "雾" }] }],
    [`POST /cloud-notes/${id}/mark`, {}, { marked_count: 1, notes: [{}, { marked: true }] }],
    [`PUT /cloud-notes/notebooks/${book.id}`, { name: "集" }, { notes: [{}, { notebook: "集" }] }],
    [`DELETE /cloud-notes/${id}`, undefined, { total: 1, tags: [] }],
    [`POST /cloud-notes/${id}/restore`, {}, { total: 2 }],
  ] as const) {
    await me(route, body);
    expect(await read(""), route).toMatchObject(expected);
  }
});

test("the agent appends to its own user's note, and the text before stays a version", async () => {
  const { id } = await make({ content: "清晨\n", content_html: "<p>清晨</p>" });
  const { backend } = server;
  const tool = AGENT_TOOLS.rows(backend).find(({ name }) => name === "append_to_cloud_note");
  const prepare = (user: number) =>
    tool?.prepare({ backend, user, run: "", requests: [] }, { id, content: "有雾" });
  // Access is checked while the call is being prepared, before there is anything to run.
  expect(() => prepare(server.enter("intruder").userId)).toThrow("云笔记不存在");
  const call = prepare(me.userId);
  // Preparing changes nothing yet; the text is written by run.
  if (call && "run" in call) call.run();
  // The old text already ends in one line break, so one more is enough for the blank line. The old
  // HTML no longer fits the text and moves to last_html.
  expect(await read(`/${id}`)).toMatchObject({
    content: "清晨\n\n有雾",
    content_html: "",
    last_html: "<p>清晨</p>",
  });
  expect(await versions(id)).toEqual(["清晨\n"]);
});
