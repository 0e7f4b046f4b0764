export interface PlacedBlock {
  /** One element. */
  html: string;
  /** Where its text stands in the Markdown, without the last line feed. */
  from: number;
  to: number;
}

type BlockReader = (lines: string[], start: number) => { html: string; next: number };

/** The blocks of a Markdown text as a reader shows them, and their places in it. */
export function readBlocks(markdown: string, read: BlockReader): PlacedBlock[] {
  const stored = markdown.split("\n");
  // A carriage return belongs to the line's end: as text, HTML would make a second line break of it.
  const lines = stored.map((line) => line.replace(/\r$/, ""));
  const blocks: PlacedBlock[] = [];
  for (let line = 0, offset = 0; line < lines.length; ) {
    const { html, next } = read(lines, line);
    const from = offset;
    for (; line < Math.min(next, lines.length); line += 1) offset += (stored[line]?.length ?? 0) + 1;
    if (html) blocks.push({ html, from, to: offset - (stored[line - 1]?.endsWith("\r") ? 2 : 1) });
  }
  return blocks;
}
