/*
 * Grades how well a title and a description match a query, and lists matching records by that
 * grade. Both sides go through lowerCased before they are compared, so case makes no difference.
 */
import { withoutEscapes } from "./text";

type Text = string | null | undefined;

const lowerCased = (text: Text) => withoutEscapes(text ?? "").toLocaleLowerCase();

const contains = (text: Text, query: string) => lowerCased(text).includes(lowerCased(query));

/**
 * The first test that holds decides: for "plan", the title "Plan" gives 100, "Planning" 80 and "My
 * plan" 60.
 */
export function searchScore(primary: Text, secondary: Text, query: string): number {
  const [main, wanted] = [lowerCased(primary), lowerCased(query)];
  if (main === wanted) return 100;
  if (main.startsWith(wanted)) return 80;
  if (main.includes(wanted)) return 60;
  // No match still gives 10, so leaving records out is up to the caller.
  return contains(secondary, query) ? 30 : 10;
}

interface Described {
  title: string;
  description?: Text;
}

/** The records that hold the query in their title or description, the best first and equal ones in their order. */
export const bestMatches = <Entity extends Described>(records: readonly Entity[], query: string) =>
  records
    .filter(({ title, description }) => contains(`${title} ${description ?? ""}`, query))
    .map((record) => ({ record, score: searchScore(record.title, record.description, query) }))
    .sort((a, b) => b.score - a.score)
    .map(({ record }) => record);
