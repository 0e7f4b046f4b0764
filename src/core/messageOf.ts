/** What the browser throws by itself, such as "Failed to fetch", is worded for developers. */
const BROWSERS_OWN = [TypeError, SyntaxError, DOMException];

/** What to tell the user of a failure: its own text, or the action's when it has none. */
export function messageOf(error: unknown, otherwise: string): string {
  const isWorded = error instanceof Error && !BROWSERS_OWN.some((kind) => error instanceof kind);
  return (isWorded && error.message) || otherwise;
}
