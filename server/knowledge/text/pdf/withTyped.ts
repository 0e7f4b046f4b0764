import type { PDFPageProxy } from "pdfjs-dist/legacy/build/pdf.mjs";

export type Item = Extract<
  Awaited<ReturnType<PDFPageProxy["getTextContent"]>>["items"][number],
  { str: string }
>;

/** What the library says of the fields of a form and of notes. */
interface Annotation {
  subtype: string;
  rect: [left: number, bottom: number, right: number, top: number];
  hidden?: boolean;
  fieldValue?: string | string[] | null;
  options?: { exportValue: string; displayValue: string }[];
  /** Of a box to tick: what the field's value is while it is ticked. */
  exportValue?: string;
  buttonValue?: string;
  checkBox?: boolean;
  radioButton?: boolean;
  contentsObj?: { str: string };
}

function textOf({ subtype, hidden, fieldValue, options = [], ...annotation }: Annotation): string {
  if (hidden) return "";
  if (subtype === "FreeText") return annotation.contentsObj?.str ?? "";
  if (subtype !== "Widget" || !fieldValue) return "";
  if (annotation.checkBox) return fieldValue === annotation.exportValue ? "☑" : "";
  if (annotation.radioButton) return fieldValue === annotation.buttonValue ? "☑" : "";
  const shown = (value: string) =>
    options.find(({ exportValue }) => exportValue === value)?.displayValue ?? value;
  return [fieldValue].flat().map(shown).join("\n");
}

/** Adds what was typed upon a page to its text, from which a file keeps it apart. */
export async function withTyped(page: PDFPageProxy, written: Item[]): Promise<Item[]> {
  const items = [...written];
  for (const annotation of (await page.getAnnotations()) as Annotation[]) {
    const [left, bottom, , top] = annotation.rect;
    const lines = textOf(annotation).split(/\r\n?|\n/);
    const fall = (top - bottom) / lines.length;
    for (const [index, str] of lines.entries()) {
      if (!str.trim()) continue;
      const middle = top - fall * (index + 0.5);
      // Behind its label, or else behind what stands above it.
      const place = items.findLastIndex(
        ({ str, height, transform: [, , , , x, y] }) =>
          str.trim() && (y - middle > height / 2 || (y + height > middle && x < left)),
      );
      const beside = items[place];
      const size = beside?.height || 10;
      const transform = [size, 0, 0, size, left, middle - size / 3];
      const run = { dir: "ltr", fontName: "", ...beside, height: size, transform, hasEOL: false };
      // The gap before it parts it from its label like the cell of a table.
      const gap = { ...run, str: " ", width: size * 1.2 };
      items.splice(place + 1, 0, gap, { ...run, str, width: (size * str.length) / 2 });
    }
  }
  return items;
}
