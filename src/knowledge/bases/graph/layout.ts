/*
 * Turns pages, topics and sources into a graph with fixed positions. The nodes are first set on a
 * spiral and joined, then moved through a fixed number of force steps, and at last shrunk to fit
 * the drawing. Edges hold the node objects themselves, not copies, so they follow every move made
 * in place. Nothing is random: equal input in equal order gives an equal picture.
 */
import { groupBy } from "common/groupBy";
import type { KnowledgeArticleRow, KnowledgeBaseSource } from "common/knowledge-bases";
import { chapterOf } from "../rules/folders";

/** A layout looks at every pair of stars, so their number is bounded. */
export const MAX_PAGES = 300;

const PAGE_COLOURS = ["#99baff", "#87e1d2", "#d3a8ff", "#f4cfa0", "#9cdbf4"] as const;
const TOPIC_COLOUR = "#aab2c0";
const SOURCE_COLOUR = "#c5a97f";
const STEPS = 90;
const SPRING_LENGTH = 90;
const LONGEST_MOVE = 15;

export interface Point {
  x: number;
  y: number;
}

export interface GraphNode extends Point {
  id: string;
  label: string;
  kind: "page" | "topic" | "source";
  color: string;
  page?: KnowledgeArticleRow;
  degree: number;
}

export interface GraphEdge {
  /** A topic or a source. */
  from: GraphNode;
  /** A page. */
  to: GraphNode;
}

export interface Graph {
  nodes: GraphNode[];
  edges: GraphEdge[];
}

interface GraphInput {
  pages: KnowledgeArticleRow[];
  sources: KnowledgeBaseSource[];
  /** Of the whole base, so that a topic keeps its color under a filter. */
  topics: string[];
  showTopics: boolean;
}

/**
 * Sorted, because the index of a topic picks its colour, which should not hang on the order of the
 * pages.
 */
export const topicsOf = (pages: KnowledgeArticleRow[]) =>
  [...new Set(pages.map((page) => chapterOf(page.folder)))].sort();

function buildGraph({ pages, sources, topics, showTopics }: GraphInput): Graph {
  const nodes = new Map<string, GraphNode>();
  const edges: GraphEdge[] = [];

  // Returns the node with this id or creates it at the next place of the spiral, so a topic joined
  // to several pages is still one star. The kind is part of the id, which keeps page 9 and source
  // 9 apart.
  function nodeFor(kind: GraphNode["kind"], key: string | number, label: string, color: string) {
    const id = `${kind}:${key}`;
    // The start is a sunflower spiral: without chance, the same base always gives the same picture.
    const angle = nodes.size * 2.39996;
    // The size is read before the node is added: the first star lies 24 units from the middle, the
    // fourth 48.
    const radius = Math.sqrt(nodes.size + 1) * 24;
    const node = nodes.get(id) ?? {
      id,
      kind,
      label,
      color,
      degree: 0,
      x: Math.cos(angle) * radius,
      y: Math.sin(angle) * radius,
    };
    nodes.set(id, node);
    return node;
  }

  function join(from: GraphNode, to: GraphNode | undefined) {
    if (!to) return;
    edges.push({ from, to });
    from.degree += 1;
    to.degree += 1;
  }

  const shown = pages.slice(0, MAX_PAGES);
  const starOf = ({ id }: { id: number }) => nodes.get(`page:${id}`);
  for (const page of shown) {
    // Colours repeat after five topics, so index 5 gets the first again. A topic that is not in
    // the list gives -1, finds no colour and falls back to the first.
    const color =
      PAGE_COLOURS[topics.indexOf(chapterOf(page.folder)) % PAGE_COLOURS.length] ?? PAGE_COLOURS[0];
    nodeFor("page", page.id, page.title, color).page = page;
  }
  if (showTopics)
    for (const [topic, members] of groupBy(shown, (page) => chapterOf(page.folder)))
      for (const page of members) join(nodeFor("topic", topic, topic, TOPIC_COLOUR), starOf(page));
  // Citations of pages that are not shown are dropped first. Since a source's node is made only
  // inside the inner loop, a source without a shown page gets none.
  for (const { id, title, source_scope, citations } of sources)
    for (const page of citations.filter(starOf))
      join(nodeFor("source", `${source_scope ?? ""}:${id}`, title, SOURCE_COLOUR), starOf(page));
  return { nodes: [...nodes.values()], edges };
}

/** One step of the forces: towards the centre, away from every other star, and along the edges. */
function relax({ nodes, edges }: Graph) {
  // Moves are gathered here and applied only at the end, so every force in a step sees the same
  // positions. The start is the pull to the centre: a star at x = 200 gets -1.8.
  const moves = new Map(
    nodes.map((node) => [node, { x: node.x, y: node.y, dx: -0.009 * node.x, dy: -0.009 * node.y }]),
  );
  const bodies = [...moves.values()];
  type Body = (typeof bodies)[number];

  function push(a: Body, b: Body, dx: number, dy: number) {
    a.dx += dx;
    a.dy += dy;
    b.dx -= dx;
    b.dy -= dy;
  }

  bodies.forEach((a, index) => {
    for (let other = index + 1; other < bodies.length; other += 1) {
      const b = bodies[other] as Body;
      const dx = a.x - b.x;
      const dy = a.y - b.y;
      // The push fades with distance: 11 units at a distance of 100, 55 at 20. The floor of 16
      // keeps the factor finite for stars that almost coincide.
      const force = 1100 / Math.max(16, dx * dx + dy * dy);
      push(a, b, dx * force, dy * force);
    }
  });
  for (const { from, to } of edges) {
    const dx = to.x - from.x;
    const dy = to.y - from.y;
    const distance = Math.max(1, Math.hypot(dx, dy));
    // Edges act as springs. At a distance of 190 each end is drawn in by 2.5 units, and at 50 each
    // is pushed out by 1.
    const pull = ((distance - SPRING_LENGTH) * 0.025) / distance;
    push(moves.get(from) as Body, moves.get(to) as Body, dx * pull, dy * pull);
  }
  // Limits each axis on its own, so that a push of 55 moves a star by 15 and crowded stars do not
  // fly apart.
  const limited = (move: number) => Math.max(-LONGEST_MOVE, Math.min(LONGEST_MOVE, move));
  for (const [node, { dx, dy }] of moves) {
    node.x += limited(dx);
    node.y += limited(dy);
  }
}

export function layoutKnowledgeGraph(input: GraphInput): Graph {
  const graph = buildGraph(input);
  for (let step = 0; step < STEPS; step += 1) relax(graph);
  // At least 1, so a small graph is not enlarged. A star at x = 840 gives 2 and halves all
  // positions, which keeps the proportions.
  const shrink = Math.max(
    1,
    ...graph.nodes.map(({ x, y }) => Math.max(Math.abs(x) / 420, Math.abs(y) / 240)),
  );
  for (const node of graph.nodes) {
    node.x /= shrink;
    node.y /= shrink;
  }
  return graph;
}

/** The ids of a star and of all that share an edge with it. */
export const neighbourhoodOf = (edges: GraphEdge[], id: string) =>
  new Set([id, ...edges.flatMap(({ from, to }) => (from.id === id || to.id === id ? [from.id, to.id] : []))]);
