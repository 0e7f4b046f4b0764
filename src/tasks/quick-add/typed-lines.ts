import { replaceMarkup } from "common/typed-markup";

// "- ", "• ", "1. ", "2、", "③", each with or without a box to tick behind it.
const LIST_MARK =
  /^(?:(?:[-*+–—]\s+|[•·▪●○◦]\s*|[(（]?\d{1,3}(?:[、)）]|[.．](?!\d))\s*|[①-⑳]\s*)(?:\[[ xX]?\]\s*)?|\[[ xX]?\]\s*|[□☐☑✓]\s*)/;

/** A ready-made task takes the place of another one, and stands below what was typed. */
export const withReadyMade = (typed: string, task: string, readyMade: readonly string[]) =>
  [...(readyMade.includes(typed.trim()) ? [] : [typed.trim()]), task].filter(Boolean).join("\n");

/** Answers of models have their main words in bold. */
const withoutBold = (line: string) =>
  replaceMarkup(line, (sign, words) => (sign.startsWith("**") ? words : sign + words + sign));

/** The tasks of a typed or pasted text, one a line. The marks of a pasted list are no part of them. */
export function typedLines(text: string): string[] {
  const lines = text
    .split(/[\r\n\u2028]+/)
    .map((line) => line.trim())
    .filter(Boolean);
  return lines.length > 1 ? lines.map((line) => withoutBold(line).replace(LIST_MARK, "") || line) : lines;
}
