/*
 * Wraps each case-insensitive occurrence of a search text in a mark element, and returns the plain
 * string if there is nothing to mark.
 */
import { escapeRegExp } from "common/text";

export function highlightMatches(text: string, highlight?: string) {
  if (!highlight?.trim()) return text;
  // The capturing group makes `split` keep the matches, which land at the odd places: "Re:
  // Invoice" with "inv" gives "Re: ", "Inv", "oice".
  const pieces = text.split(new RegExp(`(${escapeRegExp(highlight)})`, "i"));
  if (pieces.length === 1) return text;
  return pieces.map((piece, index) =>
    index % 2 === 0 ? (
      piece
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: a piece has nothing but its place
      <mark key={index} className="rounded-sm bg-accent/20 px-px text-inherit">
        {piece}
      </mark>
    ),
  );
}
