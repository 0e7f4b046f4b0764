const PHRASES = [
  /mail\s+from\s+(\w+)/i,
  /\bfrom\s+(\w+)/i,
  /\bto\s+(\w+)/i,
  /\babout\s+(\w+)/i,
  /\bregarding\s+(\w+)/i,
];

const NO_KEYWORDS = [
  /\b(?:from|to|subject|has|in|after|before)[:：]\s*/gi,
  /\b(?:is|has)[:：]\s*/gi,
  /\b(?:january|february|march|april|may|june|july|august|september|october|november|december)\b/gi,
  /\b\d{4}\b/g,
  /["']/g,
];

/** The one word of a search text that the rows mark. */
export function highlightKeyword(text: string) {
  if (/emails?\s+from\s+\w/i.test(text)) return "";
  const named = PHRASES.map((phrase) => phrase.exec(text)?.[1]).find(Boolean);
  if (named) return named;
  const words = NO_KEYWORDS.reduce((rest, pattern) => rest.replace(pattern, ""), text);
  return words.trim().split(/\s+/)[0] ?? "";
}
