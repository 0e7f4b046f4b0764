/*
 * Feeds linesOf a stub of a pdf.js page and checks the text, the code flags and the tables that
 * come back. Each test lists items in the order a file would draw them, read wraps them as text
 * content and annotations, and the steps behind linesOf run unmocked, so a failure may come from
 * any of them. Places are in points with height growing upwards, and an item is 10 high unless it
 * says otherwise, which makes gaps and widths easy to work out by hand. The order of the items is
 * part of the input: numbered and cells put in the blank runs that stand between neighbours.
 */
import type { PDFPageProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import { expect, test } from "vitest";
import { linesOf } from "./linesOf";

/**
 * Left and height place the start of the baseline before the page is turned. The width follows as
 * size * signWidth * text.length, so "mkdir" with the defaults is 10 * 0.5 * 5 = 25 wide.
 */
interface Item {
  text: string;
  left: number;
  height: number;
  size?: number;
  /** As a part of the size. */
  signWidth?: number;
  font?: string;
}

/** In quarters against the clock. */
const TURNS = [
  [1, 0],
  [0, 1],
  [-1, 0],
  [0, -1],
] as const;

/**
 * Leaving out typed also turns off isTypedOn in linesOf, while an empty list would leave it on.
 */
async function read(items: Item[], fonts: Record<string, string> = {}, turns = 0, typed?: object[]) {
  const [cos, sin] = TURNS[turns] ?? TURNS[0];
  // Turns a vector about the origin. Directions go through as they are, but a place is first taken
  // relative to the middle of the 800 by 800 view and then moved back: with one quarter, left 50
  // and height 700 become (-350, 300), then (-300, -350), and land at (100, 50).
  const turned = (x: number, y: number) => [cos * x - sin * y, sin * x + cos * y];
  // The cast hides from the type check that just these members exist. Code that comes to use
  // another member of a page needs it here too, or it fails when the tests run.
  const page = {
    view: [0, 0, 800, 800],
    getAnnotations: async () => typed,
    getTextContent: async () => ({
      styles: Object.fromEntries(Object.entries(fonts).map(([font, fontFamily]) => [font, { fontFamily }])),
      items: items.map(({ text, left, height, size = 10, signWidth = 0.5, font = "song" }) => ({
        str: text,
        height: size,
        width: size * signWidth * text.length,
        fontName: font,
        transform: [
          ...turned(size, 0),
          ...turned(0, size),
          ...turned(left - 400, height - 400).map((place) => place + 400),
        ],
      })),
    }),
    cleanup() {},
  } as unknown as PDFPageProxy;
  const pages = (async function* () {
    yield page;
  })();
  return (await linesOf(pages, typed !== undefined)).flat();
}

test.each([0, 1, 2, 3])("a table on a page turned by %i quarters keeps its rows", async (turns) => {
  const rows = ["阶段\t比例", "灰度\t一成", "全量\t全部"];
  // The split keeps each tab as a piece of its own, which becomes a space 70 wide. That is more
  // than 1.1 times the size of 10, so gapOf in linesOf.ts writes it as a tab again.
  const cells = rows.flatMap((row, line) =>
    row.split(/(?=\t)|(?<=\t)/).map((text, column) => ({
      text: text.replace("\t", " "),
      left: 50 + column * 50,
      height: 700 - line * 16,
      signWidth: text === "\t" ? 7 : 1,
    })),
  );
  expect((await read(cells, {}, turns)).map(({ text }) => text)).toEqual(rows);
});

test("what was typed into a form stands behind its labels", async () => {
  const labels = ["姓名", "城市", "婚否"].map((text, index) => ({
    text,
    left: 50,
    height: 700 - index * 50,
    signWidth: 1,
  }));
  // The rectangle reaches from 3 below the baseline of its label to 13 above it, which ties the
  // value to that line. Both check boxes share the third rectangle, and the one whose exportValue
  // equals the fieldValue gives the sign.
  const field = (line: number, value: object) => ({
    subtype: "Widget",
    rect: [100, 697 - line * 50, 300, 713 - line * 50],
    ...value,
  });
  const lines = await read(labels, {}, 0, [
    field(0, { fieldValue: "王小明" }),
    field(1, { fieldValue: ["HZ"], options: [{ exportValue: "HZ", displayValue: "杭州" }] }),
    field(2, { fieldValue: "是", exportValue: "是", checkBox: true }),
    field(2, { fieldValue: "是", exportValue: "否", checkBox: true }),
    { subtype: "FreeText", rect: [50, 400, 300, 420], contentsObj: { str: "待核对" } },
  ]);
  expect(lines.map(({ text }) => text)).toEqual(["姓名\t王小明", "城市\t杭州", "婚否\t☑", "待核对"]);
});

test("an index above and one below a letter stay in their line", async () => {
  // Both indices begin at 55 and are 4 away from the baseline, against 15 for the next line. The
  // upper one comes first in the items and in the expected text.
  const lines = await read([
    { text: "B", left: 50, height: 700 },
    { text: "2", left: 55, height: 704, size: 5 },
    { text: "1", left: 55, height: 696, size: 5 },
    { text: "=0", left: 58, height: 700 },
    { text: "下一行", left: 50, height: 685 },
  ]);
  expect(lines.map(({ text }) => text)).toEqual(["B21=0", "下一行"]);
});

// The same \x1c is read as "fi" inside a word and stays untouched between spaces, so what
// surrounds a sign decides, not its code alone.
test.each([
  ["signi\x1ccant \x10di\x1berences\x11", "significant “differences”"],
  ["11:669\x15720", "11:669–720"],
  ["x \x1c y", "x \x1c y"],
])(
  "ligatures and signs that come as control characters are read in words, not in formulas: %j",
  async (text, written) => {
    expect((await read([{ text, left: 50, height: 700 }])).map((line) => line.text)).toEqual([written]);
  },
);

/**
 * The lengths differ, so equal widths per sign do not mean equal widths per run.
 */
const WORDS = ["mkdir", "will", "norm", "texdoc"];

test.each<[string, boolean, Partial<Item>[], Record<string, string>]>([
  ["words of one width", true, WORDS.map(() => ({ signWidth: 0.525 })), {}],
  ["words set a little narrower", true, [0.502, 0.503, 0.505, 0.525].map((signWidth) => ({ signWidth })), {}],
  [
    "words of one width with a Chinese comment",
    true,
    [...WORDS.map(() => ({ signWidth: 0.6 })), { text: "# 备份", signWidth: 0.6 }],
    {},
  ],
  [
    "words of many widths, whatever the file says",
    false,
    [{ signWidth: 0.3 }, { signWidth: 0.4 }, {}, { signWidth: 0.6 }],
    { f: "monospace" },
  ],
  ["the half width of a Chinese font", false, WORDS.map(() => ({ signWidth: 0.5 })), {}],
  [
    "names in capitals",
    false,
    ["SET_VBR", "GET_VBR", "SET_DTX", "GET_DTX"].map((text) => ({ text, signWidth: 0.7 })),
    {},
  ],
  [
    "few small words among capitals of many widths, whatever the file says",
    false,
    ["USAGE", "FILES", "NOTES", "Tables"].map((text, index) => ({ text, signWidth: 0.5 + index / 10 })),
    { f: "monospace" },
  ],
])("%s: code is %s", async (_, isCode, widths, fonts) => {
  // Fields of a case override the defaults, and an empty object keeps them. A fifth item has no
  // word here and must bring its own text.
  const items = widths.map((more, index) => ({
    text: WORDS[index] ?? "",
    left: 50,
    height: 700 - index * 15,
    font: "f",
    ...more,
  }));
  expect((await read(items, fonts)).map((line) => line.isCode)).toEqual(widths.map(() => isCode));
});

test.each([
  ["• ", ""],
  ["见 ", "。"],
])("commands between %j and %j are no listing", async (before, after) => {
  const lines = await read(
    WORDS.flatMap((text, index) => {
      const height = 700 - index * 15;
      // Three repeats make the command outweigh its surroundings. The shortest has 12 signs, and
      // 12 of 14 is above the 0.8 that isTyped asks for, so the line is kept from being code by
      // SENTENCE. A single "will" would have 4 of 6 and never get that far.
      const word = { text: text.repeat(3), left: 70, height, font: "f", signWidth: 0.6 };
      return [{ text: before, left: 50, height }, word, { text: after, left: 160, height }].filter(
        (item) => item.text,
      );
    }),
  );
  expect(lines.map((line) => line.isCode)).toEqual(WORDS.map(() => false));
});

/**
 * Of gap it matters just whether it is above zero. If so, a number to the left comes before its
 * line with a blank of no size between them; otherwise it follows its line, as where a file draws
 * the numbers afterwards.
 */
const numbered = (count: number, numberOf: (index: number) => Item, gap: number) =>
  Array.from({ length: count }, (_, index) => index).flatMap((index) => {
    const line = { text: `第${index + 1}行`, left: 80, height: 700 - index * 15 };
    const number = numberOf(index);
    return number.left < line.left && gap > 0
      ? [number, { text: " ", left: number.left + 5, height: line.height, size: 0 }, line]
      : [line, number];
  });

test.each<[string, (index: number) => Item, string]>([
  [
    "small ones go",
    (index) => ({ text: `${index + 1}`, left: 60, height: 700 - index * 15, size: 5, font: "n" }),
    "第1行",
  ],
  [
    "those of footnotes stay",
    (index) => ({ text: `${index + 1}`, left: 60, height: 703 - index * 15, size: 5, font: "n" }),
    "1",
  ],
  [
    "those of sections stay",
    (index) => ({ text: `${index + 1}`, left: 60, height: 700 - index * 15, font: "n" }),
    "1",
  ],
])("numbers before lines: %s", async (_, numberOf, first) => {
  // Six lines in each case show that a number which stays is joined to its line. The start of the
  // first line then tells whether it was dropped.
  const lines = await read(numbered(6, numberOf, 10));
  expect(lines).toHaveLength(6);
  expect(lines[0]?.text.startsWith(first)).toBe(true);
});

test.each([
  ["beside the lines of a manuscript go", 5, 6],
  ["in a column of a table stay", 10, 12],
])("numbers %s", async (_, size, lines) => {
  const beside = (index: number) => ({
    text: `${index + 1}`,
    left: 20,
    height: 700 - index * 15,
    size,
    font: "n",
  });
  // Numbers that stay are lines of their own here, so six lines and six numbers make 12.
  expect(await read(numbered(6, beside, 0))).toHaveLength(lines);
});

/** Cells one after the other, as files have them: each with its left edge, the height of its first line, and its lines. */
function cells(...all: [left: number, height: number, ...texts: string[]][]) {
  const items: Item[] = [];
  for (const [left, height, ...texts] of all) {
    const last = items.at(-1);
    const right = last ? last.left + last.text.length * 10 : 0;
    // A blank is added just where the cell before ended at the height at which this one begins. It
    // fills the gap exactly: "招聘" at 120 ends at 140, so before a cell at 220 it is 80 wide. After
    // a cell of several lines there is none, and the places alone must part the two.
    if (last?.height === height)
      items.push({ text: " ", left: right, height, signWidth: (left - right) / 10 });
    items.push(...texts.map((text, index) => ({ text, left, height: height - index * 12, signWidth: 1 })));
  }
  return items;
}

// Undefined means that no table may be found. In "王小明 提交报告，并且" two cells share a run 110 wide;
// runsAt counts 21 half signs, puts the second cell at about 100 + 7 * 5.24 = 136.7, and may cut
// there because the edge at 140 is less than 5 away.
test.each<[string, Item[], string[][] | undefined]>([
  [
    "cells of several lines",
    cells(
      [50, 750, "下表列出今年的重点工作，请各部门更新进度。"],
      [70, 710, "部门"],
      [150, 710, "工作"],
      [250, 710, "验收"],
      [50, 690, "人力资源", "部"],
      [120, 690, "招聘"],
      [220, 690, "年底以前", "全部到岗"],
      [50, 650, "技术部"],
      [120, 650, "迁移订单", "系统"],
      [220, 650, "运行正常"],
    ),
    [
      ["部门", "工作", "验收"],
      ["人力资源/部", "招聘", "年底以前/全部到岗"],
      ["技术部", "迁移订单/系统", "运行正常"],
    ],
  ],
  [
    "cells in the middle of their rows, of which one is empty and one runs over its edge",
    cells(
      [50, 750, "名称"],
      [100, 750, "命令"],
      [150, 750, "说明"],
      [50, 720, "更新"],
      [100, 726, "apt", "update"],
      [150, 720, "更新元数据"],
      [50, 696, "自动升级工具"],
      [100, 690, "N/A"],
      [150, 690, "定时升级"],
      [50, 666, "清理"],
      [150, 666, "清理缓存"],
    ),
    [
      ["名称", "命令", "说明"],
      ["更新", "apt/update", "更新元数据"],
      ["自动升级工具", "N/A", "定时升级"],
      ["清理", "", "清理缓存"],
    ],
  ],
  [
    "Chinese cells that nearly touch",
    cells(
      [50, 750, "部门"],
      [100, 750, "姓名"],
      [140, 750, "办法"],
      [50, 735, "市场"],
      [100, 735, "王小明 提交报告，并且"],
      [140, 723, "通过评审"],
      [50, 705, "技术"],
      [100, 705, "李华"],
      [140, 705, "运行正常"],
    ),
    [
      ["部门", "姓名", "办法"],
      ["市场", "王小明", "提交报告，并且/通过评审"],
      ["技术", "李华", "运行正常"],
    ],
  ],
  [
    "two columns of text",
    cells(
      [50, 750, ...Array(20).fill("左栏的文字")],
      [200, 750, ...Array(20).fill("右栏的文字")],
      [50, 480, "下一节"],
      [50, 460, ...Array(20).fill("左栏的文字")],
      [200, 460, ...Array(20).fill("右栏的文字")],
    ),
    undefined,
  ],
  [
    "a numbered list",
    cells([50, 750, "1."], [80, 750, "先看清楚，", "再动手。"], [50, 725, "2."], [80, 725, "完成。"]),
    undefined,
  ],
])("a table is found by its columns: %s", async (_, items, table) => {
  const lines = await read(items);
  // This joins the rows of all tables found, so a table split in two would still pass if its rows
  // were right.
  const found = lines.flatMap((line) => line.table ?? []);
  expect(found.map((row) => row.map((lines) => lines.join("/")))).toEqual(table ?? []);
});
