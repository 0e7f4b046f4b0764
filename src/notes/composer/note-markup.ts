/*
 * Makes the composer's Markdown parser take stars and tildes from findMarkup instead of from its
 * own rules. findDelimiters turns the marks of a whole text into a map from offset to delimiter,
 * and the inline parser looks up each star or tilde it meets there. The map is kept between calls.
 */
import type { MarkdownConfig } from "@lezer/markdown";
import { findMarkup, type Sign } from "common/typed-markup";

interface Delimiter {
  type: { resolve: string; mark: string };
  size: number;
  opens: boolean;
}

const STRONG = { resolve: "StrongEmphasis", mark: "EmphasisMark" };
const EMPHASIS = { resolve: "Emphasis", mark: "EmphasisMark" };
const STRUCK = { resolve: "Strikethrough", mark: "StrikethroughMark" };
const TYPES: Record<Sign, Delimiter["type"][]> = {
  "***": [STRONG, EMPHASIS],
  "**": [STRONG],
  "~~": [STRUCK],
  "*": [EMPHASIS],
};

/** By their places in the text, also those inside other markup. */
function findDelimiters(text: string, offset = 0): [number, Delimiter][] {
  // "***a***" gives a strong pair at 0 and 5 around an emphasis pair at 2 and 4. start and end
  // move inwards with each type, so start is finally where the inner words begin, which the
  // recursion needs.
  return findMarkup(text).flatMap(({ from, sign, words }) => {
    let start = offset + from;
    let end = start + words.length + 2 * sign.length;
    const own = TYPES[sign].flatMap((type): [number, Delimiter][] => {
      const size = type === EMPHASIS ? 1 : 2;
      start += size;
      end -= size;
      return [
        [start - size, { type, size, opens: true }],
        [end, { type, size, opens: false }],
      ];
    });
    return [...own, ...findDelimiters(words, start)];
  });
}

/** Stars and tildes mean here what they mean on the cards, and not what the parser would make of them. */
export function noteMarkup(): MarkdownConfig {
  let text = "";
  let delimiters = new Map<number, Delimiter>();
  return {
    parseInline: [
      {
        name: "NoteMarkup",
        before: "Emphasis",
        parse(context, next, position) {
          if (!"*~".includes(String.fromCharCode(next))) return -1;
          // The parser asks once per character, so the map is rebuilt only for another text.
          if (context.text !== text) {
            text = context.text;
            delimiters = new Map(findDelimiters(text));
          }
          const found = delimiters.get(position - context.offset);
          // Consuming the unmatched sign leaves it as plain text; returning -1 would hand it to
          // the built-in Emphasis parser.
          if (!found) return position + 1;
          return context.addDelimiter(found.type, position, position + found.size, found.opens, !found.opens);
        },
      },
    ],
  };
}
