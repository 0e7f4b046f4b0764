/*
 * Reads a PDF into one text with pdf.js. Pages are fetched one by one as linesOf asks for them,
 * and textOfPages then joins their lines with the help of the document's outline. A locked,
 * overlong or wordless document ends in Unreadable, while one with only some wordless pages keeps
 * its text and gets a warning.
 */
import { createRequire } from "node:module";
import { dirname } from "node:path";
import { getDocument, type PDFDocumentProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import { linesOf } from "./pdf/linesOf";
import { outlineOf } from "./pdf/outlineOf";
import { textOfPages } from "./pdf/textOfPages";
import { type Reader, Unreadable } from "./reading";

const MOST_PAGES = 1000;
/**
 * Found through the installed package, so the character maps load whatever the working directory
 * is.
 */
const LIBRARY = dirname(createRequire(import.meta.url).resolve("pdfjs-dist/package.json"));

async function* pagesOf(document: PDFDocumentProxy) {
  for (let number = 1; number <= document.numPages; number++) yield await document.getPage(number);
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

  // The form fields are asked for only if the raw bytes don't show the mark already.
  const isTypedOn = bytes.includes("/FreeText") || (await document.getFieldObjects()) !== null;
  const pages = await linesOf(pagesOf(document), isTypedOn);
  // A page number alone is no text.
  const wordless = pages.filter((lines) => !lines.some(({ text }) => /\p{L}/u.test(text))).length;
  // Of three pages with one wordless, the text is kept with a warning; with all three wordless
  // nothing is left to keep.
  if (wordless === pages.length) throw new Unreadable("PDF 没有文字层，可能是扫描件，请手动补充正文");
  const warning = wordless
    ? `有 ${wordless} 页没有文字层（扫描页或空白页），这些页的内容不在正文中`
    : undefined;
  return { text: textOfPages(pages, await outlineOf(document)), warning };
};
