import type { Page } from "@playwright/test";
import { getDocument } from "pdfjs-dist/legacy/build/pdf.mjs";

/** What stands on the pages that the browser prints. Latin letters alone come back as they were written. */
export async function printedText(page: Page) {
  const margin = { left: "1cm", right: "1cm", top: "1cm", bottom: "1cm" };
  const data = new Uint8Array(await page.pdf({ format: "A4", margin }));
  const document = await getDocument({ data, verbosity: 0 }).promise;
  let text = "";
  for (let number = 1; number <= document.numPages; number++) {
    const { items } = await (await document.getPage(number)).getTextContent();
    text += items.map((item) => ("str" in item ? item.str : "")).join("");
  }
  return text;
}
