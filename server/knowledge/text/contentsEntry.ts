const LEADER = "(?:\\s?[.·․]){4,}|\\s*…{2,}";
const PAGE = "\\s*(\\d{1,4}|[ivxlc]{1,7})$";
const WITH_LEADER = new RegExp(`^(.*?\\S)(?:${LEADER})${PAGE}`, "i");
const WITH_GAP = new RegExp(`^(.*?\\S)(?:${LEADER}|(?:\\s[.·․])+|\\t)${PAGE}`, "i");

/** A line of a table of contents with one leader for all. Once inside one, a gap before the page's number is enough. */
export function contentsEntry(line: string, isInside = false): string | undefined {
  const [, title, page] = (isInside ? WITH_GAP : WITH_LEADER).exec(line) ?? [];
  // The rows of a matrix have dots, too.
  return title && /\p{L}/u.test(title) ? `${title.replace(/\s+/g, " ")} …… ${page}` : undefined;
}
