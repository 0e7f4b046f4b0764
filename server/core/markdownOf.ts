/** What the trees of all our parsers have in common. */
interface HtmlNode {
  nodeType: number;
  tagName?: string | null;
  textContent: string | null;
  childNodes: Iterable<HtmlNode>;
}

const TEXT_NODE = 3;
const UNSPOKEN = new Set(["script", "style", "noscript", "template", "svg", "head", "title"]);
const BLOCKS =
  /^(?:p|div|section|article|main|header|footer|aside|figure|figcaption|details|summary|d[ldt]|h[1-6]|[uo]l|li|pre|table|blockquote|hr|body)$/;

const tagOf = (node: HtmlNode) => node.tagName?.toLowerCase() ?? "";
const childrenOf = (node: HtmlNode, tags: RegExp) =>
  [...node.childNodes].filter((child) => tags.test(tagOf(child)));
const inOneLine = (node: HtmlNode) =>
  markdownOf(node).replace(/\s+/g, (gap) => (gap.includes("\n") ? " " : gap));

/** Code keeps its spaces, and its line breaks however they are written. */
function verbatim(node: HtmlNode): string {
  if (node.nodeType === TEXT_NODE) return node.textContent ?? "";
  return tagOf(node) === "br" ? "\n" : [...node.childNodes].map(verbatim).join("");
}

function codeOf(node: HtmlNode) {
  const code = verbatim(node).replace(/^\n+/, "").trimEnd();
  const fence = "`".repeat(
    (code.match(/`+/g) ?? []).reduce((most, run) => Math.max(most, run.length + 1), 3),
  );
  return code && `${fence}\n${code}\n${fence}`;
}

const listOf = (node: HtmlNode) =>
  [...node.childNodes]
    .map((item) => markdownOf(item).replace(/\n+/g, "\n  "))
    .filter(Boolean)
    .map((text, index) => `${tagOf(node) === "ol" ? `${index + 1}.` : "-"} ${text}`)
    .join("\n");

function tableOf(node: HtmlNode) {
  const rows = [node, ...childrenOf(node, /^t(?:head|body|foot)$/)]
    .flatMap((part) => childrenOf(part, /^tr$/))
    .map((row) => childrenOf(row, /^t[dh]$/));
  const columns = rows.reduce((most, cells) => Math.max(most, cells.length), 0);
  // One row or one column only places things on the page.
  const isLayout = rows.length < 2 || columns < 2;
  // Short rows are filled up, so one long row above many empty ones would grow to millions of cells.
  const isMostlyGaps = rows.length * columns > 10 * rows.flat().length;
  if (isLayout || isMostlyGaps) return [...node.childNodes].map(markdownOf).filter(Boolean).join("\n\n");
  const lineOf = (cell: (column: number) => string) =>
    `| ${Array.from({ length: columns }, (_, column) => cell(column)).join(" | ")} |`;
  const [head, ...body] = rows.map((cells) =>
    lineOf((column) => (cells[column] ? inOneLine(cells[column]).replaceAll("|", "｜") : "")),
  );
  const caption = childrenOf(node, /^caption$/).map((each) => `${inOneLine(each)}\n\n`);
  return caption.join("") + [head, lineOf(() => "---"), ...body].join("\n");
}

function blockOf(node: HtmlNode, tag: string) {
  if (tag === "pre") return codeOf(node);
  if (tag === "table") return tableOf(node);
  if (tag === "ul" || tag === "ol") return listOf(node);
  if (tag === "blockquote") return markdownOf(node).replace(/^(?=.)/gm, "> ");
  if (!/^h\d$/.test(tag)) return markdownOf(node);
  const heading = inOneLine(node);
  return heading && `${"#".repeat(Number(tag[1]))} ${heading}`;
}

/** The words of an element with its headings, lists, tables and code, in the note dialect. Pictures are left out. */
export function markdownOf(root: HtmlNode): string {
  const blocks: string[] = [];
  let paragraph = "";
  function endParagraph() {
    blocks.push(
      paragraph
        .replace(/ +/g, " ")
        .replace(/ ?\n ?/g, "\n")
        .trim(),
    );
    paragraph = "";
  }
  function walk(node: HtmlNode) {
    const tag = tagOf(node);
    if (node.nodeType === TEXT_NODE) paragraph += (node.textContent ?? "").replace(/[ \t\r\n\u00a0]+/g, " ");
    else if (tag === "br") paragraph += "\n";
    else if (node !== root && (BLOCKS.test(tag) || /^t[rdh]$/.test(tag))) {
      endParagraph();
      blocks.push(blockOf(node, tag));
    } else if (!UNSPOKEN.has(tag)) for (const child of node.childNodes) walk(child);
  }
  walk(root);
  endParagraph();
  return blocks.filter((block) => block.trim()).join("\n\n");
}
