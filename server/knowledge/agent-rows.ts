import { z } from "zod";
import { AGENT_RESOURCES, fieldsOf, matching, type Resource, type Row, toolRow } from "../agent-tools";
import type { Backend } from "../core/backend";
import { createBases } from "./bases";
import { content, folder, title } from "./bodies";
import { createPages } from "./pages";
import type { StoredBase, StoredPage } from "./records";

const capability = "kelvadore.notes.write";

const latestFirst = <T extends { updated_at: string }>(records: readonly T[]) =>
  records.toReversed().sort((first, second) => second.updated_at.localeCompare(first.updated_at));

/** What came from collected material was written by somebody outside. */
const isForeign = (page: StoredPage) => page.citations.length > 0;

function pageResource(backend: Backend, user: number, page: StoredPage): Resource {
  return {
    id: page.id,
    label: page.title,
    url: `/knowledge-bases?base=${page.base_id}&view=knowledge&page=${page.id}`,
    text: () => createPages(backend).textOf(user, page),
    isForeign: isForeign(page),
  };
}

function baseResource(backend: Backend, user: number, base: StoredBase): Resource {
  const pages = createBases(backend).livePagesOf(user, base.id);
  const lineOf = (page: StoredPage) => `- #${page.id} ${page.title}（${page.folder || "未分类"}）`;
  return {
    id: base.id,
    label: base.name,
    url: `/knowledge-bases?base=${base.id}`,
    text: () => [base.description, ...pages.map(lineOf)].filter(Boolean).join("\n"),
    isForeign: pages.some(isForeign),
  };
}

const rowOf = (page: StoredPage): Row => ({
  type: "knowledge_page",
  id: page.id,
  title: page.title,
  isForeign: isForeign(page),
});

export const KNOWLEDGE_AGENT_ROWS = [
  AGENT_RESOURCES.row({
    type: "knowledge_base",
    kind: "知识库",
    search(backend, user, query) {
      const all = latestFirst(createBases(backend).bases.list(user));
      const found = matching(all, query, ({ name, description }) => [name, description]);
      return found.map((base) => baseResource(backend, user, base));
    },
    find(backend, user, id) {
      const base = createBases(backend).bases.get(user, id);
      return base && baseResource(backend, user, base);
    },
  }),
  AGENT_RESOURCES.row({
    type: "knowledge_page",
    kind: "知识页",
    search(backend, user, query) {
      const { pages, textOf } = createPages(backend);
      const live = latestFirst(pages.list(user).filter(({ deleted_at }) => !deleted_at));
      const found = matching(live, query, (page) => [page.title, page.folder, textOf(user, page)]);
      return found.map((page) => pageResource(backend, user, page));
    },
    find(backend, user, id) {
      const page = createPages(backend).pages.get(user, id);
      return page && !page.deleted_at ? pageResource(backend, user, page) : undefined;
    },
  }),
  toolRow({
    name: "create_knowledge_page",
    label: "新建知识页",
    description: "在一个已有的知识库（knowledge_base）里新建一篇知识，正文是 Markdown。一篇只写一个结论。",
    input: z.object({
      base_id: z.int().describe("知识库的 id"),
      title,
      content,
      folder: folder.optional().describe("最多两级，如“产品/体验设计”"),
    }),
    risk: "write",
    capability,
    prepare({ backend, user }, { base_id, ...writing }) {
      const base = createBases(backend).find(user, base_id);
      return {
        target: writing.title,
        fields: fieldsOf({
          知识库: base.name,
          标题: writing.title,
          目录: writing.folder,
          正文: writing.content,
        }),
        run() {
          const page = createPages(backend).create(user, base.id, writing, "Agent 新建");
          return { summary: `已在「${base.name}」新建知识「${page.title}」`, rows: [rowOf(page)] };
        },
      };
    },
  }),
  toolRow({
    name: "append_to_knowledge_page",
    label: "补充知识页",
    description: "在一篇知识（knowledge_page）的末尾追加 Markdown 内容。",
    input: z.object({ id: z.int().describe("知识页的 id"), content }),
    risk: "write",
    capability,
    prepare({ backend, user }, input) {
      const { findLive, textOf, save } = createPages(backend);
      const page = findLive(user, input.id);
      return {
        target: page.title,
        fields: fieldsOf({ 追加内容: input.content }),
        revision: page.revision,
        run() {
          const longer = [textOf(user, page).trimEnd(), input.content].filter(Boolean).join("\n\n");
          const saved = save(user, page, { title: page.title, content: longer }, "Agent 补充");
          return { summary: `已补充知识「${saved.title}」`, rows: [rowOf(saved)] };
        },
      };
    },
  }),
];
