/*
 * Answers three POST routes that bring a user's knowledge data into a wanted state: sample
 * records, a source belonging to a page's base, and a hold on jobs. A schema parses each body
 * first. The two routes that write records then run a synchronous helper inside one transaction
 * and return the new ids, while the hold changes a set in the runner's memory and, on release,
 * starts the open jobs again.
 */
import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { readBody } from "../core/http";
import { createBases } from "./bases";
import { runnerOf } from "./organizing/runnerOf";
import { newCard } from "./organizing/work";
import { createPages } from "./pages";
import { CARD } from "./records";
import { createSources } from "./sources";

const count = z.int().min(0).max(100_000).default(0);
const samples = z.object({ user: z.int(), sources: count, cards: count, pages: count });
const hold = z.object({ user: z.int(), held: z.boolean().default(true) });
const ownSource = z.object({
  user: z.int(),
  page: z.int(),
  title: z.string().default("库内来源"),
  /** One for each revision. The page cites the first. */
  texts: z.array(z.string()).min(1).default(["库内来源的正文。"]),
});

const TOPICS = ["产品", "技术", "管理", "写作", "健康", "理财", "阅读"];
const FOLDERS = ["", "/方法", "/案例"];
const SENTENCES = [
  "先把问题写下来，再动手去找答案。",
  "习惯不是靠意志养成的，而是靠环境。",
  "一次只改一处，才知道是哪一处起了作用。",
  "复盘时先看事实，再看原因，最后才谈做法。",
];

const topicOf = (index: number) => TOPICS[index % TOPICS.length];
/**
 * Three neighbouring sentences, wrapping round: index 3 gives the fourth, first and second, so
 * texts repeat after four records.
 */
const textOf = (index: number) =>
  [0, 1, 2].map((step) => SENTENCES[(index + step) % SENTENCES.length]).join("");
const times = <T>(length: number, make: (index: number) => T) =>
  Array.from({ length }, (_, index) => make(index));

export function knowledgeLevers(backend: Backend) {
  const { data } = backend;
  const sources = createSources(backend);
  const pages = createPages(backend);

  /** "资料 n 主题", "卡片 n 主题", and "知识 n 主题" in a new base "样例知识库". Cards and pages cite the sources in turn. */
  function addSamples({ user, ...wanted }: z.output<typeof samples>) {
    const named = (kind: string, index: number) => ({
      title: `${kind} ${index + 1} ${topicOf(index)}`,
      content: textOf(index),
    });
    // Cards need a source to cite, so one is made for them when none was asked for: 0 sources and
    // 5 cards give one source, 0 and 0 give none.
    const made = times(wanted.sources || Math.min(wanted.cards, 1), (index) =>
      sources.collect(user, named("资料", index)),
    );
    // A list of one source or none. With 3 sources, index 4 gives the second. With none, index % 0
    // is NaN, which slice takes as 0, so the list stays empty and pages go without citations.
    const citedBy = (index: number) => made.slice(index % made.length).slice(0, 1);
    const cards = times(wanted.cards, (index) =>
      citedBy(index).map(
        (source) =>
          data.collection(CARD).insert(user, newCard({ ...named("卡片", index), reason: "样例" }, source)).id,
      ),
    );
    // Without pages no base is created; the 0 leaves as null in the answer.
    const base = wanted.pages
      ? createBases(backend).create(user, { name: "样例知识库", description: "" }).id
      : 0;
    const written = times(wanted.pages, (index) => {
      const folder = `${topicOf(index)}${FOLDERS[index % FOLDERS.length]}`;
      const citations = citedBy(index).map(({ id }) => ({ source_id: id, source_revision: 1 }));
      return pages.create(user, base, { ...named("知识", index), folder, citations }, "新建知识").id;
    });
    return { sources: made.map(({ id }) => id), cards: cards.flat(), base: base || null, pages: written };
  }

  function addOwnSource({
    user,
    title,
    texts: [first = "", ...later],
    ...wanted
  }: z.output<typeof ownSource>) {
    const page = pages.find(user, wanted.page);
    let source = sources.add(user, title, first, { base_id: page.base_id });
    // Each correction starts from what the last one returned, which keeps the revisions in the
    // order of the texts.
    for (const text of later) source = sources.correct(user, source, text);
    const citations = [...page.citations, { source_id: source.id, source_revision: 1 }];
    pages.pages.update(user, page.id, { citations }, { quiet: true });
    return { id: source.id };
  }

  return new Hono()
    .post("/knowledge", async (context) => {
      const wanted = await readBody(context, samples);
      return context.json(data.transaction(() => addSamples(wanted)));
    })
    .post("/knowledge-own-source", async (context) => {
      const wanted = await readBody(context, ownSource);
      return context.json(data.transaction(() => addOwnSource(wanted)));
    })
    .post("/knowledge-hold", async (context) => {
      const { user, held } = await readBody(context, hold);
      const runner = runnerOf(backend);
      if (held) runner.held.add(user);
      else {
        // The user must leave the set before the jobs start again, since a run that still finds
        // the user held stops after marking its job "running".
        runner.held.delete(user);
        runner.resume([user]);
      }
      return context.json({ ok: true });
    });
}
