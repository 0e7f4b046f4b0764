/** Undefined for a text that is no whole address. */
export const parseUrl = (text = "", base?: string) =>
  URL.canParse(text, base) ? new URL(text, base) : undefined;
