import { Fragment, type Node } from "@tiptap/pm/model";
import { Transform } from "@tiptap/pm/transform";
import { type Markup, markupIn } from "@/core/markdown/read/markup-in-text";
import { writeBlock } from "./writeBlock";

const MARKS = { strong: "bold", em: "italic", s: "strike", code: "code", a: "link" };

/** The text of a line's nodes, one character for each position. Code and objects hold no markup of their own. */
export const textOf = ({ content }: Fragment) =>
  content
    .map(({ type, text, marks, nodeSize }) => {
      if (type.name === "hardBreak") return "\n";
      return text && !marks.some((mark) => mark.type.spec.code) ? text : "\ufffc".repeat(nodeSize);
    })
    .join("");

/** Gives a piece of text the format that its signs stand for, and takes the signs away. */
export function formatMarkup(transform: Transform, lineStart: number, markup: Markup) {
  const { from, opening, closing, text, tags, href } = markup;
  const start = lineStart + from + opening;
  const end = start + text.length;
  const { schema } = transform.doc.type;
  transform.delete(end, end + closing);
  for (const tag of tags)
    transform.addMark(start, end, schema.mark(MARKS[tag], tag === "a" ? { href } : null));
  if (tags[0] !== "code") formatLine(transform, start, text);
  transform.delete(start - opening, start);
}

function formatLine(transform: Transform, start: number, line: string) {
  for (const markup of markupIn(line).reverse()) formatMarkup(transform, start, markup);
}

/** A node in which all markup is formatted that stands as text in it, as far as that changes nothing in the Markdown. */
export function formatNode(node: Node): Node {
  if (node.type.spec.code || node.isLeaf) return node;
  if (!node.isTextblock) {
    const children = node.children.map(formatNode);
    return children.every((child, at) => child === node.child(at))
      ? node
      : node.copy(Fragment.from(children));
  }
  const transform = new Transform(node);
  for (const { 0: line, index } of [...textOf(node.content).matchAll(/.+/g)].reverse())
    formatLine(transform, index, line);
  const isSame = transform.docChanged && writeBlock(transform.doc) === writeBlock(node);
  return isSame ? transform.doc : node;
}
