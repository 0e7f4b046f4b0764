/*
 * Tests the bulky collections against a real database in a temporary folder. Each test starts with
 * the same records of owner 1: four different lines under parent 7 and four equal ones under
 * parent 8. Most checks join the texts found into one string, so that content and order are
 * compared at once.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { Bulky, BulkyCollection } from "./bulky";
import { type Data, openData } from "./data";
import { defineBulkyKind, defineKind } from "./kinds";

interface Line extends Bulky {
  text: string;
}
/**
 * `searchText` is what puts the lines into the text index. Declared once for the module, as a
 * second declaration of the name throws.
 */
const LINE = defineBulkyKind<Line>("line", { searchText: ({ text }) => text });

let folder: string;
let data: Data;
let lines: BulkyCollection<Line>;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "records-"));
  data = openData(folder);
  lines = data.bulky(LINE);
  // The two parents take turns, so ids run across both while each counts its own sequence from 1
  // to 4. A mix-up of id and sequence would show.
  for (const text of "甲乙丙丁") {
    lines.append(1, 7, { text });
    lines.append(1, 8, { text: "邻" });
  }
});
afterEach(() => {
  // The database is closed before its folder is removed.
  data.close();
  rmSync(folder, { recursive: true });
});

const texts = (found: Line[]) => found.map(({ text }) => text).join("");

// The bounds are sequences and stand outside the page: `before: 4` with a limit of 2, newest
// first, gives 3 and then 2.
test.each([
  [{}, "甲乙丙丁"],
  [{ after: 2 }, "丙丁"],
  [{ after: 1, limit: 2 }, "乙丙"],
  [{ after: 4 }, ""],
  [{ newestFirst: true, before: 4, limit: 2 }, "丙乙"],
])("the page %j of one parent holds %s", (page, expected) => {
  expect(texts(lines.page(1, 7, page))).toBe(expected);
});

test("a replaced record keeps its place, and a removed one leaves a gap", () => {
  const [first, second] = lines.page(1, 7).map(({ id }) => id) as [number, number];
  lines.update(1, second, { text: "改" });
  lines.remove(1, first);
  expect(lines.append(1, 7, { text: "戊" })).toEqual(lines.last(1, 7));
  expect(lines.get(1, second)).toEqual({ id: second, revision: 2, parent: 7, sequence: 2, text: "改" });
  // The new line gets 5, one more than the highest sequence there, and the gap at 1 is not filled.
  expect(lines.page(1, 7).map(({ sequence, text }) => sequence + text)).toEqual(["2改", "3丙", "4丁", "5戊"]);
});

test("only its owner reaches a record; giving and removing take one parent alone", () => {
  const { id } = lines.append(1, 7, { text: "戊" });
  // A stranger's reading and removing come back empty-handed, while an update throws.
  expect([lines.get(2, id), lines.page(2, 7), lines.remove(2, id)]).toEqual([undefined, [], false]);
  expect(() => lines.update(2, id, { text: "偷" })).toThrow();
  lines.giveAll(1, 7, 2);
  expect([texts(lines.page(1, 7)), texts(lines.page(2, 7))]).toEqual(["", "甲乙丙丁戊"]);
  lines.giveAll(2, 7, 1);
  lines.removeAll(1, 7);
  // Parent 8 keeps its four lines through both moves and the removal.
  expect([texts(lines.page(1, 7)), texts(lines.page(1, 8))]).toEqual(["", "邻邻邻邻"]);
});

test("two rooms cannot take the same name for a kind", () => {
  // `LINE` took the name as a bulky kind, so both ways of declaring share one set of names.
  expect(() => defineKind("line")).toThrow("declared twice");
});

test("a search finds any piece of a text over all parents, and follows changes", () => {
  const first = lines.append(1, 7, { text: '慢慢读 "Slow" 的书😀' });
  const second = lines.append(1, 8, { text: "读慢一点" });
  lines.append(2, 9, { text: "慢慢读" });
  const found = (text: string, more = {}) => lines.find(1, { text, limit: 9, ...more }).map(({ id }) => id);

  // The newer record comes first, and the line of owner 2 stays out although it holds the same
  // sign.
  expect(found("慢")).toEqual([second.id, first.id]);
  // A piece may cross a quote or differ in case, and an emoji counts as one character.
  for (const piece of ["慢读", '读 "sLO', "😀"]) expect(found(piece), piece).toEqual([first.id]);
  // The signs of "读书" do not stand side by side in any line, and `*` and `OR` are plain text here,
  // not operators of the search.
  for (const piece of ["读书", "慢*", "OR"]) expect(found(piece), piece).toEqual([]);
  // An empty text goes round the text index, and the other conditions must hold on both ways.
  for (const text of ["慢", ""]) {
    expect(found(text, { belowId: second.id, limit: 1 })).toEqual([first.id]);
    expect(found(text, { parent: 7, limit: 1 })).toEqual([first.id]);
    expect(found(text, { having: ["text", "读慢一点"] })).toEqual([second.id]);
  }

  lines.update(1, first.id, { text: "快" });
  lines.remove(1, second.id);
  expect([found("慢"), found("快")]).toEqual([[], [first.id]]);
  // The index holds the owner as a token, so giving must rewrite it: the old owner stops finding
  // the line and the new one starts.
  lines.giveAll(1, 7, 2);
  expect([found("快"), texts(lines.find(2, { text: "快", limit: 9 }))]).toEqual([[], "快"]);
});
