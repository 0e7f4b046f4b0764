/*
 * Checks the making of note links and the reading of them, in both directions.
 */
import type { QuickNote } from "common/notes";
import { expect, test } from "vitest";
import { linkedFrom, linkingTo, linkToNote } from "./note-links";

/**
 * Only the fields that the link functions read; the cast hides the lack of the others.
 */
const note = (id: number, content = "") => ({ id, content }) as QuickNote;

// In the last row the cut at 32 code units falls inside the emoji, so 31 characters remain. Each
// link made is also read back.
test.each([
  ["", "[[note:7|笔记]]"],
  ["\n\n  - [ ] 买书\n第二行", "[[note:7|- [   买书]]"],
  ["# ![](/uploads/1ba68.png)\n[议程](https://a.cn)第2页", "[[note:7|议程第2页]]"],
  ["![](/uploads/1ba68.png)", "[[note:7|图片]]"],
  [`${"字".repeat(31)}🍎`, `[[note:7|${"字".repeat(31)}]]`],
])("a link to %j", (content, link) => {
  expect(linkToNote(note(7, content))).toBe(link);
  expect(linkingTo(7, [note(1, link)])).toHaveLength(1);
});

test("a note stands once for all its links, in their order; notes that are not loaded are left out", () => {
  const notes = [note(1), note(2), note(3)];
  const text = "[[note:3]] [[note:99]] [[note:1|一]] [[note:3|三]] [[note:|空]]";
  expect(linkedFrom(text, notes).map(({ id }) => id)).toEqual([3, 1]);
});
