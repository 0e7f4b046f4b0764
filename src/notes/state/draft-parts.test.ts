/*
 * Checks that an edit of the joined text gives parts that join to exactly the new text, and that a
 * part keeps its key while something of it is left.
 */
import { expect, test } from "vitest";
import { editParts, joinParts } from "./draft-parts";

const PARTS = [
  { key: "A", text: "买牛奶" },
  { key: "B", text: "给王医生打电话" },
  { key: "C", text: "周末爬山" },
];
const JOINED = joinParts(PARTS);

test.each([
  ["words added", JOINED.replace("牛奶", "牛奶和面包"), "A买牛奶和面包|B给王医生打电话|C周末爬山"],
  ["a paragraph added", `${JOINED}\n\n带水`, "A买牛奶|B给王医生打电话|C周末爬山\n\n带水"],
  ["added before", `要${JOINED}`, "A要买牛奶|B给王医生打电话|C周末爬山"],
  ["a word replaced", JOINED.replace("王医生", "李老师"), "A买牛奶|B给李老师打电话|C周末爬山"],
  ["one deleted", JOINED.replace("买牛奶\n\n", ""), "B给王医生打电话|C周末爬山"],
  ["two joined", JOINED.replace("奶\n\n给", "奶，给"), "A买牛奶，给王医生打电话|C周末爬山"],
  ["written into a gap", JOINED.replace("\n\n周", "\n然后\n周"), "A买牛奶|B给王医生打电话\n然后\n周末爬山"],
  ["one written anew", JOINED.replace("买牛奶", "寄信"), "?寄信|B给王医生打电话|C周末爬山"],
  ["all written anew", "寄信", "?寄信"],
])("%s", (_, text, expected) => {
  const parts = editParts(PARTS, text);
  expect(joinParts(parts)).toBe(text);
  // The given keys have one letter, so a longer key was newly made and is shown as "?".
  expect(parts.map(({ key, text }) => (key.length > 1 ? "?" : key) + text).join("|")).toBe(expected);
});
