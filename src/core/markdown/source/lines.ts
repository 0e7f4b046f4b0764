/** A line in its parts. The sign is a bullet, a number or a task's box, or what marks a heading or a quote. */
export interface Line {
  indent: string;
  sign: string;
  text: string;
}

/** A block as the writer makes it. */
export interface WrittenBlock {
  kind: string;
  lines: Line[];
  /** How many empty lines stand above it, where these are kept. */
  space?: number;
}

const PARTS = /^(\s*)((?:- \[[ xX]\] |(?:\d+\.|[-+*])\s+|#{1,4} |> )?)(.*)$/s;

export function splitLine(kind: string, line: string): Line {
  const [, indent = "", sign = "", text = ""] = PARTS.exec(line) ?? [];
  if (kind === "codeBlock" || kind === "table") return { indent: "", sign: "", text: line };
  // In a paragraph it is text: "1986. 那年".
  return kind === "paragraph" ? { indent, sign: "", text: sign + text } : { indent, sign, text };
}

export function splitBlock(kind: string, written: string, end = /(?:\n[^\S\n]*)+$/): WrittenBlock {
  // Empty lines at the end of a paragraph say nothing in Markdown.
  const lines = (kind === "codeBlock" ? written : written.replace(end, "")).split("\n");
  return { kind, lines: lines.map((line) => splitLine(kind, line)) };
}

/** A paragraph in parts, as if its lines had been typed: an empty one stands by itself. */
export function partParagraph(block: WrittenBlock): WrittenBlock[] {
  const parts: WrittenBlock[] = [];
  let isOpen = false;
  for (const line of block.lines) {
    const isEmpty = !line.text.trim();
    if (isOpen && !isEmpty) parts.at(-1)?.lines.push(line);
    else parts.push({ ...block, lines: [line] });
    isOpen = !isEmpty;
  }
  return parts;
}
