/*
 * Checks that writing an edited document back leaves the rest of its source as it was. Each case
 * holds a name, the loaded Markdown, its blocks before and after an edit, and the Markdown
 * expected back.
 */
import { expect, test } from "vitest";
import { keepSource } from "./keepSource";
import { readBlocks } from "./readBlocks";

/**
 * `written` is the plain form of a block, not its source: the rule loaded as `-----` is listed as
 * `---`, yet must come back with five dashes.
 */
type Block = [kind: string, written: string];
const text = (written: string): Block => ["paragraph", written];

test.each<[string, string, Block[], Block[], string]>([
  [
    "an edit keeps its gaps",
    "\na\n\n\nb\nc\n",
    ["a", "b", "c"].map(text),
    ["a", "bx", "c"].map(text),
    "\na\n\n\nbx\nc\n",
  ],
  [
    "the first of two equal blocks is edited",
    "a\n\n\na\nb",
    ["a", "a", "b"].map(text),
    ["x", "a", "b"].map(text),
    "x\n\n\na\nb",
  ],
  [
    "new neighbours get an empty line",
    "a\nb\nc",
    ["a", "b", "c"].map(text),
    ["a", "", "c"].map(text),
    "a\n\nc",
  ],
  [
    "a moved block keeps its source",
    "-----\na",
    [["rule", "---"], text("a")],
    [text("a"), ["rule", "---"]],
    "a\n\n-----",
  ],
  [
    "a list keeps its bullets",
    "* a\n    + b",
    [["bulletList", "- a\n  - b"]],
    [["bulletList", "- a\n  - bx"]],
    "* a\n    + bx",
  ],
  [
    "a tick keeps the indent",
    "- [X] a\n\t- [ ] b",
    [["taskList", "- [x] a\n  - [ ] b"]],
    [["taskList", "- [x] a\n  - [x] b"]],
    "- [X] a\n\t- [x] b",
  ],
  [
    "carriage returns stay",
    "a\r\n* b\r\n* c\r\n",
    [text("a"), ["bulletList", "- b\n- c"]],
    [text("ax"), ["bulletList", "- bx\n- c"]],
    "ax\r\n* bx\r\n* c\r\n",
  ],
  [
    "a row keeps its padding",
    "|a  |b|\n|:---|---:|",
    [["table", "| a | b |\n| --- | --- |"]],
    [["table", "| ax | b |\n| --- | --- |"]],
    "|ax  |b|\n|:---|---:|",
  ],
  [
    "a fence is closed once a block follows",
    "```js\na",
    [["codeBlock", "```js\na\n```"]],
    [["codeBlock", "```js\na\n```"], text("b")],
    "```js\na\n```\n\nb",
  ],
])("%s", (_, markdown, before, after, expected) => {
  const named = ([kind, written]: Block) => ({ kind, written });
  // Positions come from reading the Markdown, kind and text from the case. `before` therefore
  // needs an entry for each block read, in the same order, as `named` can't destructure a missing
  // one.
  const old = readBlocks(markdown).map((block, at) => ({ ...block, ...named(before[at] as Block) }));
  expect(keepSource(markdown, old, after.map(named))).toBe(expected);
});
