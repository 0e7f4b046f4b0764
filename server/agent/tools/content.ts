/*
 * Gives the agent two reading tools: one searches the user's content, the other reads one item in
 * full. Both go through `createResources`, so the types share one way of being found. `prepare`
 * names the target, and the main work waits in `run`. The rows carry a type and an id, which are
 * what `read_content` needs as input.
 */
import { AGENT_RESOURCE_TYPES } from "common/agent";
import { z } from "zod";
import { fieldsOf, toolRow } from "../../agent-tools";
import { resourceType } from "../bodies";
import { createResources, excerptOf } from "../resources";

const capability = "kelvadore.content.read";

/**
 * For a search limited to one type, where no other type needs room.
 */
const MOST_OF_ONE_TYPE = 50;
/** In a search of all types, so that none crowds out the others. */
const MOST_OF_EACH_TYPE = 8;

/** Reading goes through the same adapters as projects do, so a room's content is readable once it has its row. */
export const CONTENT_TOOLS = [
  toolRow({
    name: "search_content",
    label: "查找资料",
    description:
      "在用户的内容里按标题和正文查找，空格分开的词须同时出现。note 是随手记，cloud_note 是云笔记。不给 type 则查找所有类型；query 为空则列出最近的。",
    input: z.object({ query: z.string().max(200).default(""), type: resourceType.optional() }),
    risk: "read",
    capability,
    prepare: ({ backend, user }, { query, type: wanted }) => ({
      target: query || "最近的资料",
      fields: fieldsOf({ 关键词: query || undefined }),
      run() {
        const { search } = createResources(backend);
        const types = wanted ? [wanted] : AGENT_RESOURCE_TYPES;
        // All matches are kept until they are counted, but excerpts are made only for those that
        // are shown.
        const found = types.map((type) => ({ type, all: search(user, type, query) }));
        const rows = found.flatMap(({ type, all }) =>
          all.slice(0, wanted ? MOST_OF_ONE_TYPE : MOST_OF_EACH_TYPE).map((resource) => {
            const { id, label, url, isForeign } = resource;
            return { type, id, title: label, url, excerpt: excerptOf(resource.text()), isForeign };
          }),
        );
        const count = found.reduce((sum, { all }) => sum + all.length, 0);
        const part = rows.length < count ? `，这里是其中的 ${rows.length} 项` : "";
        return { summary: `找到 ${count} 项资料${part}`, rows };
      },
    }),
  }),
  toolRow({
    name: "read_content",
    label: "读取资料",
    description: "读取一项内容的全文。结果被截断时，可用 offset（字数）接着读。",
    input: z.object({ type: resourceType, id: z.int(), offset: z.int().min(0).default(0) }),
    risk: "read",
    capability,
    prepare({ backend, user }, { type, id, offset }) {
      // Looked up while preparing, because the label is the target. The resources take the id as
      // text, while the row returns the number that came in.
      const { label, url, text, isForeign } = createResources(backend).find(user, { type, id: `${id}` });
      return {
        target: label,
        // The text is fetched only when the tool runs. An offset beyond its end gives an empty
        // string, not an error.
        run: () => ({
          summary: `已读取「${label}」`,
          rows: [{ type, id, title: label, url, isForeign }],
          text: text().slice(offset),
        }),
      };
    },
  }),
];
