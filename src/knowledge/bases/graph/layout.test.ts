/*
 * Checks the layout as a whole: exact positions, joins and degrees, colours under a filter, and
 * the bounds on pages and space. The tests share three pages in two topics and vary the input from
 * there.
 */
import type { KnowledgeBaseSource } from "common/knowledge-bases";
import { expect, it } from "vitest";
import { articleRows } from "../testing";
import { layoutKnowledgeGraph, neighbourhoodOf, topicsOf } from "./layout";

const source = (id: number, cited: number[], source_scope?: "global"): KnowledgeBaseSource => ({
  id,
  title: `资料 ${id}`,
  deleted_at: null,
  source_scope,
  citations: cited.map((page) => ({ id: page })),
});
/**
 * The first and third page share the chapter 乙 and the second stands alone in 甲, so the topics
 * have degrees 2 and 1.
 */
const pages = articleRows({ folder: "乙/一" }, { folder: "甲" }, { folder: "乙" });
const input = { pages, sources: [source(9, [2, 3], "global")], topics: topicsOf(pages), showTopics: true };

it("always gives a base the picture that its users know", () => {
  // Nodes come in the order of their creation: three pages, two topics, one source. Changing that
  // order or a constant of the forces changes these numbers.
  const { nodes } = layoutKnowledgeGraph(input);
  // Worked out apart from this code.
  expect(nodes.map(({ x, y }) => [Math.round(x), Math.round(y)])).toEqual([
    [384, 177],
    [-210, -73],
    [91, -40],
    [174, 173],
    [-420, -28],
    [8, -232],
  ]);
});

it("joins pages to their topics and sources, and keeps sources of two scopes with one id apart", () => {
  const { nodes, edges } = layoutKnowledgeGraph({
    ...input,
    sources: [source(9, [2, 3], "global"), source(9, [1])],
  });
  expect(nodes.map(({ label, degree }) => `${label}: ${degree}`)).toEqual([
    "知识 1: 2",
    "知识 2: 2",
    "知识 3: 2",
    "乙: 2",
    "甲: 1",
    "资料 9: 2",
    "资料 9: 1",
  ]);
  const near = neighbourhoodOf(edges, nodes[1]?.id ?? "");
  expect(nodes.filter(({ id }) => near.has(id)).map(({ label }) => label)).toEqual([
    "知识 2",
    "甲",
    "资料 9",
  ]);
});

it("keeps a topic's color under a filter", () => {
  const [first, second] = layoutKnowledgeGraph(input).nodes;
  // Only page 2 is left, but the topics still come from all three pages, so 甲 keeps its index and
  // colour.
  const [filtered] = layoutKnowledgeGraph({ ...input, pages: pages.slice(1, 2) }).nodes;
  expect(filtered?.color).toBe(second?.color);
  expect(filtered?.color).not.toBe(first?.color);
});

it("fits the first 300 pages into the drawing, without sources that cite none of them", () => {
  // The only source cites page 301, the one cut off, so it must get no star.
  const many = articleRows(...Array.from({ length: 301 }, () => ({})));
  const { nodes } = layoutKnowledgeGraph({
    ...input,
    pages: many,
    sources: [source(9, [301])],
    showTopics: false,
  });
  expect(nodes).toHaveLength(300);
  // Exactly 1 means that the outermost star touches the bounds.
  expect(Math.max(...nodes.map(({ x, y }) => Math.max(Math.abs(x) / 420, Math.abs(y) / 240)))).toBeCloseTo(1);
});
