const UNREAD = "is:unread";

/** Where a term stands between white space or the ends: "label:Work" is no part of "label:Work/Projects". */
function placeOfTerm(text: string, term: string) {
  for (let at = text.indexOf(term); at >= 0; at = text.indexOf(term, at + 1)) {
    if (!text.charAt(at - 1).trim() && !text.charAt(at + term.length).trim()) return at;
  }
  return -1;
}

export const hasTerm = (text: string, term: string) => placeOfTerm(text, term) >= 0;

/** The blank before the term goes with it. What follows stays, since it may be in the middle of being typed. */
function withoutTerm(text: string, term: string): string {
  const at = placeOfTerm(text, term);
  return at < 0 ? text : withoutTerm(text.slice(0, Math.max(at - 1, 0)) + text.slice(at + term.length), term);
}

export const toggleTerm = (text: string, term: string) =>
  (hasTerm(text, term) ? withoutTerm(text, term) : `${text} ${term}`).trim();

/** The search box shows the unread term as a switch beside the rest. */
export const splitUnread = (text: string) => ({
  search: withoutTerm(text, UNREAD),
  unread: hasTerm(text, UNREAD),
});

export const joinUnread = (search: string, unread: boolean) =>
  [search, unread && UNREAD].filter(Boolean).join(" ");

export const toggleUnreadTerm = (text: string) => toggleTerm(text, UNREAD);

export const highlightOf = (text: string) => text.replace(/\bis:unread\b/g, "").trim();

/** Typing reaches the lists only after so long without a key. */
export const TYPING_PAUSE_MS = 300;
