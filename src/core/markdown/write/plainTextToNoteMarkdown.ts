const NUMBERED = /^(\s*)(\d+)[.、．]\s+(.*\S.*)$/;
const BULLETED = /^(\s*)[•●▪◦\-–—]\s+(.*\S.*)$/;
const CHAPTER = /^(?:第[一二三四五六七八九十百]+[章节]|[一二三四五六七八九十]+、|\d{1,2}月\d{1,2}日$)/;

const spaces = (indentation: string) => indentation.replaceAll("\t", "  ");

function rewriteLine(line: string): string {
  const [numbered, before = "", number, item] = NUMBERED.exec(line) ?? [];
  if (numbered) return `${spaces(before)}${number}. ${item}`;
  const [bulleted, indentation = "", text] = BULLETED.exec(line) ?? [];
  if (bulleted) return `${spaces(indentation)}- ${text}`;
  return CHAPTER.test(line.trim()) ? `## ${line.trim()}` : line;
}

/** Finds lists and chapter headings in text that lost its formatting. */
export const plainTextToNoteMarkdown = (text: string) =>
  text
    .split("\n")
    .map(rewriteLine)
    .join("\n")
    .replace(/\n{3,}/g, "\n\n")
    .trimEnd();
