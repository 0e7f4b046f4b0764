import { escapeRegExp } from "common/text";

/** The words and quoted phrases of a search, without filters such as "tag:复盘". */
const termsOf = (query: string) =>
  (query.match(/(?:[^\s"]+|"[^"]*")+/g) ?? [])
    .map((term) => term.replace(/^"|"$/g, ""))
    .filter((term) => term && !term.includes(":"))
    .slice(0, 5);

export function CloudNoteMatchHighlight({ text, query }: { text: string; query: string }) {
  const terms = termsOf(query).map(escapeRegExp);
  if (terms.length === 0) return text;
  return text.split(new RegExp(`(${terms.join("|")})`, "i")).map((piece, index) =>
    index % 2 === 0 ? (
      piece
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: the pieces are known by their place alone
      <mark key={index} className="rounded-xs bg-warning-soft text-warning">
        {piece}
      </mark>
    ),
  );
}
