import type { PDFDocumentProxy } from "pdfjs-dist/legacy/build/pdf.mjs";

type Entry = Awaited<ReturnType<PDFDocumentProxy["getOutline"]>>[number];

async function pageOf(document: PDFDocumentProxy, { dest }: Entry) {
  const [page] = (typeof dest === "string" ? await document.getDestination(dest) : dest) ?? [];
  return typeof page === "number" ? page : page ? await document.getPageIndex(page) : -1;
}

/** The titles that the document lists for a reader's sidebar, by the pages to which they lead. */
export async function outlineOf(document: PDFDocumentProxy): Promise<string[][]> {
  const titles: string[][] = Array.from({ length: document.numPages }, () => []);
  async function add(entries: Entry[]) {
    for (const entry of entries) {
      // An entry may lead nowhere.
      const page = await pageOf(document, entry).catch(() => -1);
      if (entry.title.trim()) titles[page]?.push(entry.title);
      await add(entry.items);
    }
  }
  await add((await document.getOutline()) ?? []);
  return titles;
}
