import { withoutEscapes } from "./text";
import { IN_STORED, plainText } from "./typed-markup";

/** What a search box asks for: every word, and what stands in quotes as a whole. Chinese quotes count too. */
export const searchTerms = (search: string): string[] =>
  [...search.toLowerCase().matchAll(/["“”]([^"“”]*)["“”]?|[^\s"“”]+/g)]
    .map(([word, phrase]) => (phrase ?? word).trim())
    .filter(Boolean);

/** The lines that hold signs of a markup, a link or an escape. */
const SIGNED = /^.*[*~`\\\]].*$/gm;

/** As somebody reads it who sees no signs, wherever the text stands: quick notes show more stars than descriptions. */
export const textAsRead = (text: string) => withoutEscapes(plainText(text, IN_STORED));

/** What a search looks through, in lower case: a text as it is written and, below, its lines as they are read. */
export function searchedText(text: string): string {
  const signed = text.match(SIGNED)?.join("\n") ?? "";
  return (signed ? `${text}\n${textAsRead(signed)}` : text).toLowerCase();
}

type Text = string | null | undefined;

export function searchScore(primary: Text, secondary: Text, query: string): number {
  const wanted = query.toLowerCase();
  const main = [primary ?? "", textAsRead(primary ?? "")].map((text) => text.toLowerCase());
  if (main.includes(wanted)) return 100;
  if (main.some((text) => text.startsWith(wanted))) return 80;
  if (main.some((text) => text.includes(wanted))) return 60;
  return searchedText(secondary ?? "").includes(wanted) ? 30 : 10;
}

interface Described {
  title: string;
  description?: Text;
}

/** A record never changes in place, so its text is prepared once. */
const prepared = new WeakMap<Described, string>();

function textOf(record: Described): string {
  const text = prepared.get(record) ?? searchedText(`${record.title}\n${record.description ?? ""}`);
  prepared.set(record, text);
  return text;
}

/**
 * The records that hold every word of the query in their title or description, the best first and equal ones in their
 * order.
 */
export function bestMatches<Entity extends Described>(records: readonly Entity[], query: string): Entity[] {
  const terms = searchTerms(query);
  // A lone quote is no word, and looked for as it stands.
  const wanted = terms.length > 0 ? terms : [query.toLowerCase()];
  return records
    .filter((record) => wanted.every((term) => textOf(record).includes(term)))
    .map((record) => ({ record, score: searchScore(record.title, record.description, query) }))
    .sort((a, b) => b.score - a.score)
    .map(({ record }) => record);
}
