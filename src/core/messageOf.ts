/** What to tell the user of a failure: its own text, or the action's when it has none. */
export const messageOf = (error: unknown, otherwise: string) =>
  (error instanceof Error && error.message) || otherwise;
