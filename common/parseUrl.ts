/** Undefined for a text that is no whole address. */
export const parseUrl = (text = "") => (URL.canParse(text) ? new URL(text) : undefined);
