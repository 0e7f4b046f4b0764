import { expect, test, vi } from "vitest";
import { scanNoteHashtags } from "./hashtags";
import { extractNoteTags, rewriteNoteTags } from "./note-tags";

test.each<[text: string, tags: string[]]>([
  ["今天读完了 #读书/小说 和 #工作，明天继续 #工作", ["读书/小说", "工作"]],
  ["#Work #work", ["Work", "work"]],
  ["ab#de x#", ["de"]],
  ["#a/b/c #d/ #e//f #/g", ["a/b/c", "d", "e"]],
  ["#rock'n'roll #it’s #x' #y'-b #z'🍎", ["rock'n'roll", "it’s", "x", "y", "z"]],
  ["#A+B #R&D #-x #- #m²", ["A+B", "R&D", "-x", "-", "m"]],
  ["#🍎/水果 #👨‍👩‍👧家 #️⃣ #️⃣a", ["🍎/水果", "👨‍👩‍👧家"]],
  ["#ab\u200Bcd #\u0301a ＃全角", ["abcd", "a"]],
  ["# 标题\n#标题\n\n#", ["标题"]],
  ["- [ ] #买书\n> #摘录\n\n| #表 | b |\n| - | - |", ["买书", "摘录", "表"]],
  ["`#x` ``#x``\n```\n#x\n```\n\n    #x\n\n\\#x <i id='#x'> <https://a.cn/#x>", []],
  ["[#x](https://a.cn/#x) ![#x](a.png) [#x] [[note:12|#x]]", []],
  ["<div>\n#x\n</div>\n\n#外面", ["外面"]],
  ["见 https://a.cn/page#part", ["part"]],
  ["见 https://a.cn/page，`#码`，[#x](b)", []],
])("the tags of %j", (text, tags) => {
  expect(extractNoteTags(text)).toEqual(tags);
});

test("a match tells where the tag stands, and a range ends it", () => {
  expect(scanNoteHashtags("读 #a\u200Bb/，#c")).toEqual([
    { from: 2, to: 6, value: "ab" },
    { from: 8, to: 10, value: "c" },
  ]);
  expect(scanNoteHashtags("#工作/周报", 0, 4)).toEqual([{ from: 0, to: 3, value: "工作" }]);
});

test("browsers that do not know the flag for whole emojis find the same tags", async () => {
  class OlderRegExp extends RegExp {
    constructor(pattern: string, flags = "") {
      if (flags.includes("v")) throw new SyntaxError(`Invalid flags '${flags}'`);
      super(pattern, flags);
    }
  }
  vi.stubGlobal("RegExp", OlderRegExp);
  vi.resetModules();
  const older = await import("./hashtags");
  vi.unstubAllGlobals();
  const emojis = ["🍎", "👍🏽", "❤️‍🔥", "🧑🏽‍❤️‍🧑🏻", "🇨🇳", "🇨", "🏴󠁧󠁢󠁥󠁮󠁧󠁿", "1️⃣", "#️⃣", "☺️", "☺", "©"];
  for (const emoji of emojis)
    expect(older.scanNoteHashtags(`#${emoji}家 #家${emoji}`)).toEqual(
      scanNoteHashtags(`#${emoji}家 #家${emoji}`),
    );
});

const rename = (tag: string) => tag.replace(/^工作(?=\/|$)/, "事业");
const remove = (tag: string) => (tag === "工作" ? null : tag);
test.each([
  ["#工作 #工作/周报 #工作室 `#工作` [#工作](a)", rename, "#事业 #事业/周报 #工作室 `#工作` [#工作](a)"],
  ["#🍎'a", () => "水果", "#水果 'a"],
  ["写完#工作。`#工作`", remove, "写完工作。`#工作`"],
  ["##工作", remove, "工作"],
  ["#家#工作#周报", remove, "#家 工作#周报"],
  ["#工作 见 https://a.cn/b#工作，再 #工作", remove, "工作 见 https://a.cn/b#工作，再 工作"],
  ["https://a.cn/#工作 #工作", rename, "https://a.cn/#工作 #事业"],
])("changing tags inside %j", (text, change, expected) => {
  expect(rewriteNoteTags(text, change)).toBe(expected);
});

// Unbounded, each of these takes many times as long as a test may.
test.each([
  ["", "[a]("],
  ["", "*a_ "],
  ["", "1. "],
  ["", "    "],
  ['\n[a]: b "', "a\n"],
])("a text made to stall the parser still gives its tags: %j, then %j again and again", (start, piece) => {
  expect(extractNoteTags(`#前 \`#码\`\n${start}${piece.repeat(100_000)}x\n\n#后`)).toEqual(["前", "后"]);
});

test("a long note of ordinary lines is read as Markdown to its end", () => {
  const lines = "- [ ] **读完** [第一章](https://a.cn/#锚) #读书\n".repeat(3000);
  expect(extractNoteTags(`${lines}\n\`#码\``)).toEqual(["读书"]);
});

test("a tag that stands in a note countless times is taken out", () => {
  expect(rewriteNoteTags("#工作 ".repeat(200_000), remove) === "工作 ".repeat(200_000)).toBe(true);
});

test("the search for tags ends after a million characters, and makes none of a tag that it cut there", () => {
  const text = `#前 ${"字".repeat(999_992)} #工作/周报 #后`;
  expect(extractNoteTags(text)).toEqual(["前"]);
  expect(rewriteNoteTags(text, remove) === text).toBe(true);
});
