/*
 * Checks the tag tree, the reordering of siblings and the accepted tag names. Tags and orders are
 * written as space-separated words, and a result is compared as one string, so a failed case shows
 * the whole tree or order at once.
 */
import { expect, it, test } from "vitest";
import { buildTagTree, isValidTagName, moveTag, type TagTreeNode } from "./tag-tree";

const tagsOf = (names: string) => names.split(" ").map((name) => ({ name, count: 1 }));
/**
 * Writes a tree as text, with children in brackets behind their parent: a with the child a/b gives
 * "a(a/b)".
 */
const outline = (nodes: TagTreeNode[]): string =>
  nodes
    .map(({ tag, children }) => tag.name + (children.length > 0 ? `(${outline(children)})` : ""))
    .join(" ");

test.each([
  ["a a/b a/b/c x/y", "", "a(a/b(a/b/c)) x/y"],
  ["工作 家 读书 读书/小说 读书/诗", "", "读书(读书/诗 读书/小说) 工作 家"],
  ["工作 家 读书 读书/小说 读书/诗", "家 没有了 读书/小说 工作", "家 工作 读书(读书/小说 读书/诗)"],
])("the tags %s in the order “%s” make the tree %s", (tags, order, tree) => {
  expect(outline(buildTagTree(tagsOf(tags), order ? order.split(" ") : []))).toBe(tree);
});

// In the first case a, b and c share three places. Taking a to the place of c turns them into b,
// c, a, while "gone" drops out because no tag has that name.
test.each([
  ["down, after the target", "a", "c", "b c a a/x a/y"],
  ["up, before the target", "c", "a", "c a b a/x a/y"],
  ["below another tag", "a/y", "a/x", "a b c a/y a/x"],
  ["to no sibling", "a/x", "b", undefined],
])("a tag moves %s", (_, dragged, target, order) => {
  expect(moveTag(tagsOf("a a/x a/y b c"), ["a", "b", "gone", "c"], dragged, target)?.join(" ")).toBe(order);
});

it("knows the names that a tag can have", () => {
  const names = ["工作/产品-2_a", "👨‍👩‍👧/周末", "❤️", "a//b", "/a", "a/", "a b", "#a", ""];
  expect(names.filter(isValidTagName)).toEqual(names.slice(0, 3));
});
