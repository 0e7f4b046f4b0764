import type { PDFPageProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import { expect, test } from "vitest";
import { linesOf } from "./linesOf";

type Item = [text: string, left: number, height: number, size: number];

async function textsOf(items: Item[]) {
  const page = {
    getTextContent: async () => ({
      styles: {},
      items: items.map(([str, left, height, size]) => ({
        str,
        height: size,
        width: size / 2,
        fontName: "song",
        transform: [size, 0, 0, size, left, height],
      })),
    }),
    cleanup() {},
  } as unknown as PDFPageProxy;
  const pages = (async function* () {
    yield page;
  })();
  return (await linesOf(pages)).flat().map(({ text }) => text);
}

test("an index above and one below a letter stay in their line", async () => {
  const letter: Item[] = [
    ["B", 50, 700, 10],
    ["2", 55, 704, 5],
    ["1", 55, 696, 5],
    ["=0", 58, 700, 10],
  ];
  expect(await textsOf([...letter, ["下一行", 50, 685, 10]])).toEqual(["B21=0", "下一行"]);
});
