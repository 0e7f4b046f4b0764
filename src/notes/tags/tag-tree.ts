import { compareNames } from "common/collation";
import type { QuickNoteTag } from "common/notes";
import { parentTagPath } from "common/tag-paths";

export interface TagTreeNode {
  tag: QuickNoteTag;
  children: TagTreeNode[];
}

/** In the user's order; names that it does not hold come last, by name. */
export function buildTagTree(tags: QuickNoteTag[], order: readonly string[]): TagTreeNode[] {
  const position = new Map(order.map((name, index) => [name, index]));
  const place = ({ name }: QuickNoteTag) => position.get(name) ?? order.length;
  const nodes = new Map(
    tags
      .toSorted((a, b) => place(a) - place(b) || compareNames(a.name, b.name))
      .map((tag): [string, TagTreeNode] => [tag.name, { tag, children: [] }]),
  );
  const roots: TagTreeNode[] = [];
  for (const node of nodes.values()) {
    const parent = nodes.get(parentTagPath(node.tag.name) ?? "");
    (parent?.children ?? roots).push(node);
  }
  return roots;
}

/**
 * The order of all tags after one of them took the place of a sibling, null when they are none. The siblings share out
 * the places that they had before, so nothing else moves.
 */
export function moveTag(
  tags: QuickNoteTag[],
  order: readonly string[],
  dragged: string,
  target: string,
): string[] | null {
  if (dragged === target || parentTagPath(dragged) !== parentTagPath(target)) return null;
  const known = new Set(tags.map(({ name }) => name));
  const all = [...new Set([...order.filter((name) => known.has(name)), ...known])];
  const siblings = all.filter((name) => parentTagPath(name) === parentTagPath(dragged));
  const place = siblings.indexOf(target);
  const moved = siblings.filter((name) => name !== dragged);
  moved.splice(place, 0, dragged);
  return all.map((name) => (siblings.includes(name) ? (moved.shift() ?? name) : name));
}

/** Letters, digits, emoji, "_" and "-"; "/" only between them. */
export const isValidTagName = (name: string) =>
  /^(?:[\p{L}\p{N}\p{M}\p{Extended_Pictographic}_/-]|\u200D|\uFE0F)+$/u.test(name) &&
  !/^\/|\/\/|\/$/.test(name);
