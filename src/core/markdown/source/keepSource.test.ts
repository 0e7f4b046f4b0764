/*
 * Runs keepSource over a table of edits and compares the Markdown it writes with the expected
 * text, character for character. Each case gives the blocks by hand, before and after the edit, so
 * no editor and no HTML take part. The positions of the loaded blocks come from readBlocks, whose
 * callback here hands out the prepared blocks in turn instead of parsing. The blocks before the
 * edit must therefore stand in the order of the source.
 */
import { expect, test } from "vitest";
import { readBlocks } from "../read/readBlocks";
import { keepSource } from "./keepSource";
import { splitBlock } from "./lines";

/**
 * Without a space both states hold undefined there, which compares as equal and adds no empty
 * lines to a gap.
 */
type Block = [kind: string, written: string, space?: number];
/**
 * For this kind splitLine leaves the sign in the text, so a bullet or number at the start of such
 * a line is compared and written as text.
 */
const text = (written: string): Block => ["paragraph", written];
/** Where empty lines are kept: so many above it. */
const below = (space: number, written: string): Block => ["p", written, space];

// In order: the name, the source, the blocks as loaded, the blocks after the edit, and the text to
// be written. In the third case the list between "a" and "c" is gone. "c" had a single line feed
// above it, but it no longer follows its old neighbour, and no two paragraphs stood close together
// in that source, so the gap becomes two line feeds.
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
    "a\n* b\nc",
    [text("a"), ["bulletList", "- b"], text("c")],
    ["a", "", "c"].map(text),
    "a\n\nc",
  ],
  [
    "between lines that stand close a new one does too",
    "a\nb\nc\n\nd\ne\n",
    ["a", "b", "c", "d", "e"].map(text),
    ["a", "x", "y", "c", "d", "e", "z"].map(text),
    "a\nx\ny\nc\n\nd\ne\nz\n",
  ],
  [
    "a moved block keeps its source",
    "-----\na",
    [["rule", "---"], text("a")],
    [text("a"), ["rule", "---"]],
    "a\n\n-----",
  ],
  [
    "a table in the place of text has all its bars",
    "a\n\nb\n\nc",
    ["a", "b", "c"].map(text),
    [["table", "| 1 | 2 |\n| --- | --- |\n| 3 | 4 |"]],
    "| 1 | 2 |\n| --- | --- |\n| 3 | 4 |",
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
    "an empty cell keeps a blank on both sides",
    "| a |  |\n| --- | --- |",
    [["table", "| a |  |\n| --- | --- |"]],
    [["table", "| a | b |\n| --- | --- |"]],
    "| a | b |\n| --- | --- |",
  ],
  [
    "a path at a cell's end leaves the bar behind it",
    "|a|b|\n|---|---|",
    [["table", "| a | b |\n| --- | --- |"]],
    [["table", "| a:\\ | b |\n| --- | --- |"]],
    "|a:\\ |b|\n|---|---|",
  ],
  [
    "a column more leaves the others",
    "a|b\n:---|---:\n1|",
    [["table", "| a | b |\n| --- | --- |\n| 1 |  |"]],
    [["table", "| a | b | c |\n| --- | --- | --- |\n| 1 |  |  |"]],
    "a|b| c \n:---|---:| --- \n1|  |  |",
  ],
  [
    "a new item has the indent and the bullet of the one above",
    "* a\n    + b\n* c\n\n\nd",
    [["bulletList", "- a\n  - b\n- c"], text("d")],
    [["bulletList", "- a\n  - b\n  - x\n- c\n- y"], text("d")],
    "* a\n    + b\n    + x\n* c\n* y\n\n\nd",
  ],
  [
    "a list of another shape is indented anew where its old indents would say something else",
    "- a\n    - b\n- c",
    [["bulletList", "- a\n  - b\n- c"]],
    [["bulletList", "- a\n  - b\n    - x\n- c"]],
    "- a\n  - b\n    - x\n- c",
  ],
  [
    "a paragraph of two lines was loaded as two",
    "a\nb\n\n\nc",
    ["a", "b", "c"].map(text),
    ["a\nb", "cx"].map(text),
    "a\nb\n\n\ncx",
  ],
  [
    "the first of two equal lines goes, and the line between them is edited",
    "---\na\n---\nb",
    [["rule", "---"], text("a"), ["rule", "---"], text("b")],
    [text("ax"), ["rule", "---"], text("b")],
    "ax\n---\nb",
  ],
  [
    "an edited line keeps what is written in another way",
    "__a__ b __c__",
    [text("**a** b **c**")],
    [text("**a** x**c**")],
    "__a__ x__c__",
  ],
  [
    "signs that were read as text do not come twice",
    "  - [ ] __a__",
    [text("  \\- \\[ ] **a**")],
    [text("  \\- \\[ ] **ab**")],
    "  \\- \\[ ] **ab**",
  ],
  [
    "a line with a bar keeps away from the table above it",
    "|a|b|\n|---|---|\nc",
    [["table", "| a | b |\n| --- | --- |"], text("c")],
    [["table", "| a | b |\n| --- | --- |"], text("c|d")],
    "|a|b|\n|---|---|\n\nc|d",
  ],
  [
    "an empty code block has no line of its own",
    "a\n```js\n```\nb",
    [text("a"), ["codeBlock", "```js\n\n```"], text("b")],
    [text("ax"), ["codeBlock", "```js\n\n```"], text("b")],
    "ax\n```js\n```\nb",
  ],
  [
    "a fence is closed once a block follows",
    "```js\na",
    [["codeBlock", "```js\na\n```"]],
    [["codeBlock", "```js\na\n```"], text("b")],
    "```js\na\n```\n\nb",
  ],
  [
    "a fence that was left open stays so",
    "```js\na",
    [["codeBlock", "```js\na\n```"]],
    [["codeBlock", "```js\nax\n```"]],
    "```js\nax",
  ],
  [
    "lines of text that read as code are all stored",
    "```Python\n\na\n\nb",
    [["codeBlock", "```Python\n\na\n\nb\n```"]],
    ["```Python", "a", "bx"].map(text),
    "```Python\n\na\n\nbx",
  ],
  [
    "an empty line comes between lines that stand close, and another goes",
    "a\nb\n\n\n\n\nc\n\n\nd",
    [below(0, "a"), below(0, "b"), below(1, "c"), below(0, "d")],
    [below(0, "a"), below(1, "b"), below(0, "c"), below(0, "d")],
    "a\n\n\n\nb\nc\n\n\nd",
  ],
])("%s", (_, markdown, before, after, expected) => {
  // The space decides the gap in the last case: "b" now has 1, which gives two pairs of line
  // feeds, and "c" has 0 instead of 1, so its old gap of five is given up for the single one that
  // stood between "a" and "b".
  const blockOf = ([kind, written, space]: Block) => ({ ...splitBlock(kind, written), space });
  const loaded = before.map(blockOf);
  // A copy, because the callback empties it while the loaded blocks are needed again below.
  const unread = [...loaded];
  const places = readBlocks(markdown, (lines, start) => {
    // A blank line takes no block from the queue. It yields empty html and moves on by one line,
    // while a block moves on by as many lines as it is written in.
    const block = lines[start]?.trim() ? unread.shift() : undefined;
    return { html: block ? "a block" : "", next: start + (block?.lines.length ?? 1) };
  });
  // Paired by index, so the callback has to report one block with html for each loaded one, in the
  // same order.
  const blocks = loaded.map((block, at) => ({ ...block, ...(places[at] as (typeof places)[0]) }));
  // Stands in for reading and writing a line again: both ways to mark bold become one. That lets
  // "__a__ b __c__" count as the loaded "**a** b **c**", and the edit to "**a** x**c**" is carried
  // over as "__a__ x__c__", with the old signs kept.
  const write = keepSource(markdown, blocks, (line) => line.replaceAll("__", "**"));
  // Blocks without text are left out before writing, as keepSource is given only blocks that have
  // something to store. The empty paragraph in the third case thus leaves "a" and "c" as direct
  // neighbours.
  expect(write(after.filter(([, written]) => written).map(blockOf))).toBe(expected);
});
