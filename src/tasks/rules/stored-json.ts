/** What a preference or the browser's storage holds as JSON; null when that cannot be read. */
export function readJson(text: string | null): unknown {
  try {
    return JSON.parse(text ?? "null");
  } catch {
    return null;
  }
}

export const readJsonObject = <Value>(text: string | null) => ({
  ...(readJson(text) as Record<string, Value>),
});
