import { afterEach, beforeEach, expect, test } from "vitest";
import { AGENT_RESOURCES, AGENT_TOOLS } from "../agent-tools";
import { startBackend } from "../testing";
import { createKnowledgeUser } from "./testing";

let server: ReturnType<typeof startBackend>;
let user: ReturnType<typeof createKnowledgeUser>;
let base: number;

beforeEach(async () => {
  server = startBackend();
  user = createKnowledgeUser(server);
  base = await user.addBase();
});
afterEach(() => server.close());

const detail = async () => (await user.bases(`GET /${base}`)).body;

async function citingPage() {
  const card = await user.check(await user.cardFrom("# 复习\n隔几天再看。"), base);
  return { source: card.source_ids[0], page: (await user.approve(card)).body.applied_page_id };
}

test("a changed source is reminded of until exactly that revision is verified", async () => {
  const { source, page } = await citingPage();
  await user.bases(`POST /pages/${page}/star`, { starred: true });
  await user.preparation(`POST /sources/${source}/parse`);
  expect(await detail()).toMatchObject({
    maintenance: [],
    sources: [{ id: source, citations: [{ id: page }] }],
  });

  await user.preparation(`PUT /sources/${source}`, { content: "当天就看。", expected_revision: 1 });
  const reminder = { page_id: page, page_revision: 1, source_revision: 1, current_revision: 2 };
  expect((await detail()).maintenance).toMatchObject([{ ...reminder, reason: "source_changed" }]);
  const verify = (expected_source_revision: number) =>
    user.bases(`POST /pages/${page}/citations/${source}/verify`, {
      expected_page_revision: 1,
      expected_source_revision,
    });
  expect((await verify(1)).status).toBe(409);
  expect((await verify(2)).body).toMatchObject({ revision: 1, content: "隔几天再看。" });
  expect((await detail()).maintenance).toEqual([]);

  await user.preparation(`POST /sources/${source}/trash`);
  expect((await detail()).maintenance).toMatchObject([{ reason: "source_deleted" }]);
  await user.bases(`POST /pages/${page}/trash`);
  expect(await detail()).toMatchObject({
    maintenance: [],
    page_count: 0,
    pages: [{ id: page, revision: 1 }],
  });
});

test("every save is a version, and a restore brings back text and HTML with the evidence kept", async () => {
  const { source, page } = await citingPage();
  const save = (content: string, expected_revision: number) =>
    user.bases(`PUT /pages/${page}`, {
      title: "复习",
      content,
      content_html: `<p>${content}</p>`,
      expected_revision,
    });
  await save("二", 1);
  await save("三", 2);
  expect((await save("迟到", 2)).status).toBe(409);
  const restored = await user.bases(`POST /pages/${page}/restore`, { version: 2, expected_revision: 3 });
  expect(restored.body).toMatchObject({
    revision: 4,
    content: "二",
    content_html: "<p>二</p>",
    sources: [{ id: source }],
  });
  expect((await user.bases(`GET /pages/${page}/versions`)).body).toMatchObject(
    ["二", "三", "二", "隔几天再看。"].map((content, index) => ({ content, revision: 4 - index })),
  );
});

test("directories are made, ordered and numbered without outdating an open rules form", async () => {
  const add = (path: string, chapter_zero = false) =>
    user.bases(`POST /${base}/directories`, { path, chapter_zero });
  const order = (parent: string, ordered_ids: number[]) =>
    user.bases(`PUT /${base}/directories/order`, { parent, ordered_ids });
  const paths = async (isChapter: boolean) =>
    (await detail()).directories
      .map(({ path }: { path: string }) => path)
      .filter((path: string) => path.includes("/") !== isChapter);
  const [first, second, chapter] = [
    await add(" 产品 / 体验 "),
    await add("产品/定价"),
    await add("技术"),
  ].map(({ body }) => body.id);
  await add("序言", true);
  expect([await add("产品"), await add("一/二/三"), await add(" / ")].map(({ status }) => status)).toEqual([
    409, 400, 400,
  ]);
  expect((await order("产品", [second, chapter])).status).toBe(409);
  await order("产品", [second, first]);
  await user.bases(`POST /${base}/pages`, { title: "随笔", folder: "别处" });
  expect([await paths(true), await paths(false)]).toEqual([
    ["序言", "产品", "技术"],
    ["产品/定价", "产品/体验"],
  ]);

  const saveRules = () => user.bases(`PUT /${base}`, { rules: "一页一个结论", expected_revision: 1 });
  expect((await saveRules()).body).toMatchObject({
    name: "方法库",
    rules: "一页一个结论",
    revision: 2,
    chapter_start: 0,
  });
  expect((await saveRules()).status).toBe(409);
});

test("the backup holds versions, originals, pictures and jobs of this base alone", async () => {
  const { source, page } = await citingPage();
  await user.cardFrom("与这个库无关。");
  const picture = Buffer.from("GIF89a像素");
  const body = new FormData();
  body.set("image", new File([picture], "图.gif"));
  const headers = { Authorization: `Bearer ${user.call.token}` };
  const { url } = await (
    await server.app.request("/api/notes/upload", { method: "POST", headers, body })
  ).json();
  await user.bases(`PUT /pages/${page}`, { title: "复习", content: `![](${url})`, expected_revision: 1 });
  await user.preparation(`PUT /sources/${source}`, { content: "当天就看。", expected_revision: 1 });

  expect((await user.bases(`GET /${base}/export`)).body).toMatchObject({
    base: { name: "方法库" },
    pages: [{ versions: [{ revision: 1, content: "隔几天再看。" }, { revision: 2 }] }],
    sources: [{ content: "当天就看。", versions: [{ revision: 1 }, { revision: 2 }] }],
    citations: [{ page_id: page, source_id: source, source_revision: 1 }],
    jobs: [{ kind: "extract" }, { kind: "check" }],
    files: [
      { source_id: source, base64: Buffer.from("# 复习\n隔几天再看。").toString("base64") },
      { url, base64: picture.toString("base64") },
    ],
  });
});

test("a deleted base takes its pages, and leaves sources and cards", async () => {
  const { page } = await citingPage();
  await user.bases(`DELETE /${base}`);
  expect([(await user.bases("GET ")).body, (await user.bases(`GET /pages/${page}`)).status]).toEqual([
    [],
    404,
  ]);
  expect(await user.workspace()).toMatchObject({
    sources: [{ deleted_at: null }],
    candidates: [{ status: "applied", target_base_id: null, applied_page_id: null }],
  });
});

test("the agent adds to a page and finds it by its text, as foreign where it rests on a source", async () => {
  const { page } = await citingPage();
  const { backend } = server;
  const caller = { backend, user: user.call.userId, run: "", requests: [] };
  function use(name: string, input: object) {
    const call = AGENT_TOOLS.rows(backend)
      .find((tool) => tool.name === name)
      ?.prepare(caller, input);
    if (call && "run" in call) call.run();
  }
  const search = () =>
    AGENT_RESOURCES.rows(backend)
      .find(({ type }) => type === "knowledge_page")
      ?.search(backend, caller.user, "回想")
      .map(({ text, isForeign }) => [text(), isForeign]);
  use("append_to_knowledge_page", { id: page, content: "先回想。" });
  use("create_knowledge_page", { base_id: base, title: "自测", content: "合上书回想。" });
  expect(search()).toEqual([
    ["合上书回想。", false],
    ["隔几天再看。\n\n先回想。", true],
  ]);
  await user.bases(`POST /pages/${page}/trash`);
  expect(search()).toHaveLength(1);
});
