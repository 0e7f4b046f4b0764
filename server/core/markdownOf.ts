/** What the trees of all our parsers have in common. */
interface HtmlNode {
  nodeType: number;
  tagName?: string | null;
  textContent: string | null;
  childNodes: Iterable<HtmlNode>;
  getAttribute?(name: string): string | null | undefined;
}

const TEXT_NODE = 3;
const DEEPEST_HEADING = 4;
const UNSPOKEN = new Set(["script", "style", "noscript", "template", "svg", "head", "title"]);
const BLOCKS =
  /^(?:p|div|section|article|main|header|footer|aside|figure|figcaption|details|summary|d[ldt]|h[1-6]|[uo]l|li|pre|table|blockquote|hr|body)$/;

const tagOf = (node: HtmlNode) => node.tagName?.toLowerCase() ?? "";
const childrenOf = (node: HtmlNode, tags: RegExp) =>
  [...node.childNodes].filter((child) => tags.test(tagOf(child)));
const inOneLine = (node: HtmlNode) =>
  markdownOf(node)
    // The rule below the head of a table that stands in a cell.
    .replace(/^\|(?: --- \|)+$/gm, "")
    .replace(/\s+/g, (gap) => (gap.includes("\n") ? " " : gap))
    .trim();

/** What begins like a heading, a quote or code would be read as one. Behind a blank it stays text. */
export const asPlainText = (text: string) => text.replace(/^(?=#{1,6}\s|>\s|`{3}|~{3})/gm, " ");

export function fencedCode(code: string) {
  const fence = "`".repeat(
    (code.match(/`+/g) ?? []).reduce((most, run) => Math.max(most, run.length + 1), 3),
  );
  return `${fence}\n${code}\n${fence}`;
}

/** The first row is the head. Short rows are filled up. */
export function tableOfRows(rows: string[][]) {
  const columns = rows.reduce((most, cells) => Math.max(most, cells.length), 0);
  const lineOf = (cells: string[]) =>
    `| ${Array.from({ length: columns }, (_, column) => cells[column]?.replaceAll("|", "｜") ?? "").join(" | ")} |`;
  const [head, ...body] = rows.map(lineOf);
  return [head, lineOf(Array(columns).fill("---")), ...body].join("\n");
}

const RAISED: Record<string, string> = { "+": "⁺", "-": "⁻", "−": "⁻" };
/** At the height of the line, 10³ would read as 103. */
const raised = (number: string) =>
  number.replace(/./g, (sign) => RAISED[sign] ?? "⁰¹²³⁴⁵⁶⁷⁸⁹"[Number(sign)] ?? sign);

/** Code keeps its spaces, and its line breaks however they are written. */
function verbatim(node: HtmlNode): string {
  if (node.nodeType === TEXT_NODE) return node.textContent ?? "";
  return tagOf(node) === "br" ? "\n" : [...node.childNodes].map(verbatim).join("");
}

const isBox = (node: HtmlNode) => tagOf(node) === "code" || BLOCKS.test(tagOf(node));

function codeOf(node: HtmlNode) {
  const parts = [...node.childNodes];
  const texts = parts.map((part, index) => {
    const next = parts[index + 1];
    // Some pages have each line in a box or a "code" of its own, without a break. Single words have signs between them.
    if (!next || !isBox(part) || !isBox(next)) return verbatim(part);
    // Above the code stand its language and a button that copies it.
    if (tagOf(next) === "code" && tagOf(part) !== "code") return "";
    const text = verbatim(part);
    return text.endsWith("\n") ? text : `${text}\n`;
  });
  const code = texts.join("").replace(/^\n+/, "").trimEnd();
  return code && fencedCode(code);
}

/** Headings, code and tables keep their form only at the margin. */
const isWide = (block: string) => /^(?:#{1,4} |`{3}|\|.*\n\| ---)/.test(block);
const isParagraph = (block: string) => !isWide(block) && !/^(?:-|\d+\.) /.test(block);

/** A list ends before what cannot stand in it, and goes on behind that. */
function listOf(node: HtmlNode): string[] {
  const blocks: string[] = [];
  let number = (Number(node.getAttribute?.("start")) || 1) - 1;
  for (const item of node.childNodes) {
    const parts = blocksOf(item);
    if (parts.length > 0) number++;
    for (const [index, part] of parts.entries()) {
      const last = blocks.at(-1);
      const text = part.replace(/\n+/g, "\n  ");
      const sign = tagOf(node) === "ol" ? `${number}.` : "-";
      if (isWide(part)) blocks.push(part);
      else if (index === 0 || (last && !isWide(last))) {
        const line = index === 0 ? `${sign} ${text}` : `  ${text}`;
        if (last && !isWide(last)) blocks[blocks.length - 1] = `${last}\n${line}`;
        else blocks.push(line);
      } else blocks.push(part);
    }
  }
  return blocks;
}

/** Says that the cell above holds for this row, too. An empty place would say that nothing does. */
const AS_ABOVE: HtmlNode = { nodeType: TEXT_NODE, textContent: "〃", childNodes: [] };
const isFilled = (cell: HtmlNode) => /\S/.test(cell.textContent ?? "");

/** As browsers have it. */
const WIDEST_CELL = 1000;
const spanOf = (cell: HtmlNode, name: "rowspan" | "colspan") =>
  Math.min(WIDEST_CELL, Math.max(1, Number(cell.getAttribute?.(name)) || 1));

/** Each cell in its own column. The other places that a merged one takes stay empty. */
function placed(rows: HtmlNode[][]): HtmlNode[][] {
  /** The next row in which a column has room again. */
  const free: number[] = [];
  return rows.map((cells, row) => {
    const places: HtmlNode[] = [];
    let column = 0;
    for (const cell of cells) {
      while ((free[column] ?? 0) > row) column++;
      places[column] = cell;
      const end = column + spanOf(cell, "colspan");
      while (column < end) free[column++] = row + spanOf(cell, "rowspan");
    }
    return places;
  });
}

function tableOf(node: HtmlNode): string[] {
  // The foot may be written before the rows that stand above it.
  const rows = [...childrenOf(node, /^t(?:r|head|body)$/), ...childrenOf(node, /^tfoot$/)]
    .flatMap((part) => (tagOf(part) === "tr" ? part : childrenOf(part, /^tr$/)))
    .map((row) => childrenOf(row, /^t[dh]$/));
  const places = placed(rows);
  const columns = places.reduce((most, cells) => Math.max(most, cells.length), 0);
  // Short rows are filled up, so one long row above many empty ones would grow to millions of cells.
  if (rows.length * columns > 10 * rows.flat().length) return blocksOf(node);
  for (const [row, cells] of places.entries())
    cells.forEach((cell, column) => {
      for (const below of places.slice(row + 1, row + spanOf(cell, "rowspan")))
        if (isFilled(cell)) below[column] = AS_ABOVE;
    });
  // One row, or one column beside pictures, only places things on the page. So does a row with whole texts in it, unless
  // there are more: a form that nobody has filled in has only its head, whose labels may have several lines.
  const filled = places.filter((cells) => cells.filter(isFilled).length > 1);
  const isLayout = rows.length < 2 || filled.length === 0;
  const longestLabel = rows.filter((cells) => cells.length > 1).length > 2 ? 100 : 0;
  const isText = (blocks: string[]) =>
    blocks.length > 1 && (!blocks.every(isParagraph) || blocks.join("").length > longestLabel);
  if (isLayout || (filled.length === 1 && filled[0]?.some((cell) => isText(blocksOf(cell)))))
    return blocksOf(node);
  const caption = childrenOf(node, /^caption$/).map(inOneLine);
  return [
    ...caption,
    tableOfRows(places.map((cells) => Array.from(cells, (cell) => (cell ? inOneLine(cell) : "")))),
  ];
}

function quoteOf(node: HtmlNode): string[] {
  const blocks = blocksOf(node);
  // Pages also indent by it. A quote has no blocks of its own but paragraphs.
  if (!blocks.every(isParagraph)) return blocks;
  return [blocks.join("\n\n").replace(/^(?=.)/gm, "> ")];
}

function blockOf(node: HtmlNode, tag: string): string[] {
  if (tag === "pre") return [codeOf(node)];
  if (tag === "table") return tableOf(node);
  if (tag === "ul" || tag === "ol") return listOf(node);
  if (tag === "blockquote") return quoteOf(node);
  if (!/^h\d$/.test(tag)) return blocksOf(node);
  const heading = inOneLine(node);
  return [heading && `${"#".repeat(Math.min(DEEPEST_HEADING, Number(tag[1])))} ${heading}`];
}

function blocksOf(root: HtmlNode): string[] {
  const blocks: string[] = [];
  let paragraph = "";
  function endParagraph() {
    const text = paragraph
      .replace(/ +/g, " ")
      .replace(/ ?\n ?/g, "\n")
      .trim();
    blocks.push(asPlainText(text));
    paragraph = "";
  }
  function walk(node: HtmlNode) {
    const tag = tagOf(node);
    if (node.nodeType === TEXT_NODE) paragraph += (node.textContent ?? "").replace(/[ \t\r\n\u00a0]+/g, " ");
    else if (tag === "br") paragraph += "\n";
    else if (tag === "sup" && /^[-−+]?\d+$/.test(node.textContent ?? ""))
      paragraph += raised(node.textContent ?? "");
    else if (node !== root && (BLOCKS.test(tag) || /^t[rdh]$/.test(tag))) {
      endParagraph();
      blocks.push(...blockOf(node, tag));
    } else if (!UNSPOKEN.has(tag)) for (const child of node.childNodes) walk(child);
  }
  walk(root);
  endParagraph();
  return blocks.filter((block) => block.trim());
}

/** The words of an element with its headings, lists, tables and code, in the note dialect. Pictures are left out. */
export const markdownOf = (root: HtmlNode): string => blocksOf(root).join("\n\n");
