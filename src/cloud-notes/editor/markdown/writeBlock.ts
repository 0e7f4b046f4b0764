import type { Node } from "@tiptap/pm/model";
import { isHeldPicture } from "@/core/copied-pictures";
import { writeCellLines } from "@/core/markdown/cell-lines";
import { hideBrackets, showSigns } from "@/core/markdown/escapes";

const markOf = (node: Node, name: string) => node.marks.find((mark) => mark.type.name === name);
const isId = (id: unknown) => /^\d+$/.test(String(id));
/** A closing bracket would end the address. */
const address = (url: string) => url.replaceAll(")", "%29");
const label = (text: string) => text.replace(/[\]\r\n]/g, " ");

function writeLeaf({ type, attrs, text }: Node): string {
  switch (type.name) {
    case "hardBreak":
      return "\n";
    case "image":
      if (isHeldPicture(attrs.src)) return "";
      return `![${label(attrs.alt ?? "")}](${address(attrs.src ?? "")})`;
    case "mention": {
      const name = label(attrs.label || "笔记").replaceAll("|", " ");
      return isId(attrs.id) ? `[[note:${attrs.id}|${name}]]` : `@${name}`;
    }
    case "cloudAttachment":
      return isId(attrs.id) ? `[📎 ${label(attrs.name)}](attachment:${attrs.id})` : `📎 ${label(attrs.name)}`;
    default:
      return text ?? "";
  }
}

/** From the outside in: what stands before and behind a node. Bold and italic are one layer, as stars do not nest. */
const LAYERS: ((node: Node) => [string, string])[] = [
  (node) => {
    const href = node.isText && markOf(node, "link")?.attrs.href;
    return href ? ["[", `](${address(href)})`] : ["", ""];
  },
  (node) => both(markOf(node, "strike") ? "~~" : ""),
  (node) => both((markOf(node, "bold") ? "**" : "") + (markOf(node, "italic") ? "*" : "")),
  (node) => both(markOf(node, "code") ? "`" : ""),
];

const both = (sign: string): [string, string] => [sign, sign];

function writeInline(nodes: readonly Node[], depth = 0): string {
  const layer = LAYERS[depth];
  if (!layer) return nodes.map(writeLeaf).join("");
  const runs: { before: string; after: string; nodes: Node[] }[] = [];
  for (const node of nodes) {
    // No markup reaches over the end of a line.
    const [before, after] = node.type.name === "hardBreak" ? both("") : layer(node);
    const last = runs.at(-1);
    if (last?.after === after) last.nodes.push(node);
    else runs.push({ before, after, nodes: [node] });
  }
  return runs
    .map(({ before, after, nodes }) => {
      const text = writeInline(nodes, depth + 1);
      return before + (before === "[" ? showSigns(hideBrackets(text), "\\") : text) + after;
    })
    .join("");
}

const writeChildren = (node: Node) => node.children.map(writeBlock).join("\n");
const oneLine = (text: string) => text.replaceAll("\n", " ");

function writeList(list: Node, marker: (item: Node, index: number) => string): string {
  return list.children
    .map((item, index) => marker(item, index) + writeChildren(item).replaceAll("\n", "\n  "))
    .join("\n");
}

/** A merged cell's text stands in its first place, and its other places are empty. */
function writeTable(table: Node): string {
  const grid: string[][] = table.children.map(() => []);
  table.children.forEach((row, top) => {
    let left = 0;
    for (const cell of row.children) {
      while (grid[top]?.[left] !== undefined) left += 1;
      const text = writeCellLines(writeChildren(cell));
      grid.slice(top, top + cell.attrs.rowspan).forEach((cells, down) => {
        for (let right = 0; right < cell.attrs.colspan; right += 1)
          cells[left + right] = down || right ? "" : text;
      });
    }
  });
  // The reader knows no table of one column.
  const width = Math.max(2, ...grid.map((cells) => cells.length));
  const line = (cells: string[]) =>
    `| ${Array.from({ length: width }, (_, at) => cells[at] ?? "").join(" | ")} |`;
  const [header = [], ...body] = grid;
  return [header, Array(width).fill("---"), ...body].map(line).join("\n");
}

/** The Markdown of one block. Text is written as it was typed: nothing is escaped but what would end a cell or a label. */
export function writeBlock(node: Node): string {
  switch (node.type.name) {
    case "heading":
      return `${"#".repeat(node.attrs.level)} ${oneLine(writeInline(node.children))}`;
    case "codeBlock": {
      const runs = node.textContent.match(/`{3,}/g) ?? [];
      const fence = "`".repeat(Math.max(3, ...runs.map((run) => run.length + 1)));
      return `${fence}${node.attrs.language || node.attrs.fenceInfo || ""}\n${node.textContent}\n${fence}`;
    }
    case "blockquote":
      return `> ${writeChildren(node).replaceAll("\n", "\n> ")}`;
    case "horizontalRule":
      return "---";
    case "bulletList":
      // A dash before a box would make a task of the item.
      return writeList(node, ({ textContent }) => (/^\[[ xX]\] /.test(textContent) ? "* " : "- "));
    case "orderedList":
      return writeList(node, (_, index) => `${node.attrs.start + index}. `);
    case "taskList":
      return writeList(node, (item) => (item.attrs.checked ? "- [x] " : "- [ ] "));
    case "table":
      return writeTable(node);
    default:
      return writeInline(node.children);
  }
}
