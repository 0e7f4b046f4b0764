/** What the browser throws by itself, such as "Failed to fetch", is worded for developers. */
const BROWSERS_OWN = [TypeError, SyntaxError, DOMException];

/**
 * What to tell the user of a failure: its own text, or the action's when it has none. With `withDetails` what an outside
 * service itself has said follows on a line of its own.
 */
export function messageOf(error: unknown, otherwise: string, { withDetails = false } = {}): string {
  const isWorded = error instanceof Error && !BROWSERS_OWN.some((kind) => error instanceof kind);
  const message = (isWorded && error.message) || otherwise;
  const details = (error as { details?: string } | undefined)?.details;
  return withDetails && details ? `${message}\n${details}` : message;
}
