import { createRequire } from "node:module";
import { dirname } from "node:path";
import { getDocument, type PDFPageProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import { type Line, textOfPages } from "./pdf-layout";
import { type Reader, Unreadable } from "./reading";

const MOST_PAGES = 1000;
const LIBRARY = dirname(createRequire(import.meta.url).resolve("pdfjs-dist/package.json"));

async function linesOf(page: PDFPageProxy): Promise<Line[]> {
  const lines: Line[] = [];
  for (const item of (await page.getTextContent()).items) {
    if (!("str" in item) || !item.str) continue;
    const [left = 0, height = 0] = item.transform.slice(4) as number[];
    const size = Math.round(item.height * 2) / 2;
    const line = lines.at(-1);
    if (line && Math.abs(line.height - height) <= Math.max(line.size, size) * 0.6) {
      // A gap wider than a character parts the cells of a table. As a space it would be dropped between Chinese words.
      line.text += item.str === " " && item.width > line.size * 1.1 ? "\t" : item.str;
      line.right = Math.max(line.right, left + item.width);
      line.size = Math.max(line.size, size);
    } else lines.push({ text: item.str, size, height, left, right: left + item.width });
  }
  page.cleanup();
  return lines
    .map((line) => ({ ...line, text: line.text.replaceAll("\0", "").trim() }))
    .filter(({ text }) => text);
}

export const readPdf: Reader = async (bytes) => {
  const document = await getDocument({
    data: new Uint8Array(bytes),
    isEvalSupported: false,
    // Without these, a Chinese text whose font is not embedded reads as empty.
    cMapUrl: `${LIBRARY}/cmaps/`,
    cMapPacked: true,
    verbosity: 0,
  }).promise.catch((error: Error) => {
    throw error.name === "PasswordException" ? new Unreadable("PDF 设有密码，请去掉密码后重新上传") : error;
  });
  if (document.numPages > MOST_PAGES) throw new Unreadable(`PDF 超过 ${MOST_PAGES} 页，请拆分后上传`);

  const pages: Line[][] = [];
  for (let number = 1; number <= document.numPages; number++)
    pages.push(await linesOf(await document.getPage(number)));
  // A page number alone is no text.
  const wordless = pages.filter((lines) => !lines.some(({ text }) => /\p{L}/u.test(text))).length;
  if (wordless === pages.length) throw new Unreadable("PDF 没有文字层，可能是扫描件，请手动补充正文");
  const warning = wordless
    ? `有 ${wordless} 页没有文字层（扫描页或空白页），这些页的内容不在正文中`
    : undefined;
  return { text: textOfPages(pages), warning };
};
