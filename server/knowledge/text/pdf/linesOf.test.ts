import type { PDFPageProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import { expect, test } from "vitest";
import { linesOf } from "./linesOf";

interface Item {
  text: string;
  left: number;
  height: number;
  size?: number;
  /** As a part of the size. */
  signWidth?: number;
  font?: string;
}

async function read(items: Item[], fonts: Record<string, string> = {}) {
  const page = {
    getTextContent: async () => ({
      styles: Object.fromEntries(Object.entries(fonts).map(([font, fontFamily]) => [font, { fontFamily }])),
      items: items.map(({ text, left, height, size = 10, signWidth = 0.5, font = "song" }) => ({
        str: text,
        height: size,
        width: size * signWidth * text.length,
        fontName: font,
        transform: [size, 0, 0, size, left, height],
      })),
    }),
    cleanup() {},
  } as unknown as PDFPageProxy;
  const pages = (async function* () {
    yield page;
  })();
  return (await linesOf(pages)).flat();
}

test("an index above and one below a letter stay in their line", async () => {
  const lines = await read([
    { text: "B", left: 50, height: 700 },
    { text: "2", left: 55, height: 704, size: 5 },
    { text: "1", left: 55, height: 696, size: 5 },
    { text: "=0", left: 58, height: 700 },
    { text: "下一行", left: 50, height: 685 },
  ]);
  expect(lines.map(({ text }) => text)).toEqual(["B21=0", "下一行"]);
});

const WORDS = ["mkdir", "will", "norm", "texdoc"];

test.each<[string, boolean, Partial<Item>[], Record<string, string>]>([
  ["words of one width", true, WORDS.map(() => ({ signWidth: 0.525 })), {}],
  [
    "words of many widths, whatever the file says",
    false,
    [{ signWidth: 0.3 }, { signWidth: 0.4 }, {}, { signWidth: 0.6 }],
    { f: "monospace" },
  ],
  ["the half width of a Chinese font", false, WORDS.map(() => ({ signWidth: 0.5 })), {}],
])("%s: code is %s", async (_, isCode, widths, fonts) => {
  const items = WORDS.map((text, index) => ({
    text,
    left: 50,
    height: 700 - index * 15,
    font: "f",
    ...widths[index],
  }));
  expect((await read(items, fonts)).map((line) => line.isCode)).toEqual(WORDS.map(() => isCode));
});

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
  expect(await read(numbered(6, beside, 0))).toHaveLength(lines);
});
