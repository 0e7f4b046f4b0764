import { hideSign } from "@/core/markdown/escapes";
import { inertDocument } from "@/core/markdown/inertDocument";
import { hideText } from "@/core/markdown/read/markup-in-text";
import { lettersOf } from "@/core/markdown/source/carryOver";
import { splitLine } from "@/core/markdown/source/lines";

/** What a reader of the line does not see: a picture's name, where a link leads, and which note is mentioned. */
const UNSEEN = /!\[[^\]]*\]\([^)]*\)|\]\([^()]*[:/][^()]*\)|\[\[note:\d+\|/g;
const LETTER_OR_SIGN = new RegExp(String.raw`${UNSEEN.source}|\\?[*~]|[\p{L}\p{N}]`, "gu");

const keyOf = (line: string) => lettersOf(line.replace(UNSEEN, ""));

function linesOf(html: string) {
  const page = inertDocument().createElement("div");
  page.innerHTML = html;
  for (const lineEnd of page.querySelectorAll("br")) lineEnd.replaceWith("\n");
  return [...page.querySelectorAll("p, h1, h2, h3, h4, li, div")].flatMap(
    ({ textContent }) => textContent?.split("\n") ?? [],
  );
}

/** Hides the signs that a reader of the line sees. A backslash before one may have been read already. */
function hideShown(line: string, shown: string) {
  const seen = shown.match(LETTER_OR_SIGN) ?? [];
  let at = 0;
  return line.replace(LETTER_OR_SIGN, (found) => {
    const next = seen[at];
    if (!next || !found.endsWith(next)) return found;
    at += 1;
    return found === next ? found.replace(/[*~]/, hideSign) : found;
  });
}

/**
 * A note's Markdown with the signs hidden that are text. Lines that stand in the formatted text have it from there: a
 * toolbar can strike through a word inside a sentence, where typed signs would be text.
 */
export function hideNoteText(markdown: string, formatted: string) {
  const shown = new Map(linesOf(formatted).map((line) => [keyOf(line), line]));
  function hide(line: string, kind = ""): string {
    if (!/[*~]/.test(line)) return line;
    const { indent, sign, text } = splitLine(kind, line);
    const known = shown.get(keyOf(text));
    if (known !== undefined) return /[*~]/.test(known) ? indent + sign + hideShown(text, known) : line;
    if (!/^\s*\|/.test(line)) return hideText(line);
    // Of a table's row every line of every cell stands there by itself.
    const cells = line.split(/((?<!\\)\||<br>)/);
    return cells.map((cell) => hide(cell, "table")).join("");
  }
  return markdown.replace(/.+/g, (line) => hide(line));
}
