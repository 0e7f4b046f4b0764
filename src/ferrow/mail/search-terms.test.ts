/*
 * Pins down how search terms are switched on and off in the search text, how the unread term is
 * split from the rest, and what is left to highlight.
 */
import { expect, test } from "vitest";
import { highlightMatches } from "./highlightMatches";
import { highlightOf, joinUnread, splitUnread, toggleTerm } from "./search-terms";

// In the fourth row the hit at 0 is refused because "/" follows it, and the one at 20 is removed.
test.each([
  ["", "label:Work", "label:Work"],
  ["a label:Work b", "label:Work", "a b"],
  ["label:Work/Projects", "label:Work", "label:Work/Projects label:Work"],
  ["label:Work/Projects label:Work", "label:Work", "label:Work/Projects"],
  ["label:to respond (x)", "label:to respond", "(x)"],
])("%j with %j switched gives %j", (text, term, switched) => expect(toggleTerm(text, term)).toBe(switched));

// The bracketed row shows the difference: brackets are no white space, so no term is found, yet
// the highlight drops the words.
test.each([
  ["is:unread", "", true, ""],
  ["is:unread from:ann", " from:ann", true, "from:ann"],
  ["(is:unread)", "(is:unread)", false, "()"],
  ["is:unreadable", "is:unreadable", false, "is:unreadable"],
  [joinUnread("two ", true), "two ", true, "two"],
])("the search %j shows as %j", (text, search, unread, highlight) => {
  expect(splitUnread(text)).toEqual({ search, unread });
  expect(highlightOf(text)).toBe(highlight);
});

test("a highlight is plain text in any case", () => {
  // Read as a pattern, "a.b" would match "axb".
  expect(highlightMatches("axb (c", "a.b")).toBe("axb (c");
  expect(highlightMatches("x A.b (y", "a.B (")).toMatchObject(["x ", { props: { children: "A.b (" } }, "y"]);
});
