import { getText, getTextSerializersFromSchema } from "@tiptap/core";
import type { Node, ResolvedPos, Slice } from "@tiptap/pm/model";
import { onOneLine } from "common/text";

const lineOf = (node: Node) =>
  getText(node, { textSerializers: getTextSerializersFromSchema(node.type.schema) });

const listOf = (items: string[], marker: (at: number) => string) =>
  items.map((item, at) => marker(at) + item.replaceAll("\n", "\n  ")).join("\n");

/** `left` tells how many children the copy leaves out before the first, in the node and on the way down from it. */
function blockOf(node: Node, [left = 0, ...further]: number[]): string {
  if (node.isTextblock || node.isLeaf) return lineOf(node);
  const parts = node.children.map((child, at) => blockOf(child, at === 0 ? further : []));
  switch (node.type.name) {
    case "bulletList":
      return listOf(parts, () => "- ");
    case "orderedList":
      return listOf(parts, (at) => `${node.attrs.start + left + at}. `);
    case "taskList":
      return listOf(parts, (at) => (node.child(at).attrs.checked ? "- [x] " : "- [ ] "));
    case "tableRow":
      return parts.map(onOneLine).join("\t");
    default:
      return parts.join("\n");
  }
}

/** The plain text of a copy that begins at a place, with the markers that lists show. A part of a line has none. */
export function copiedText({ content, openStart }: Slice, $from: ResolvedPos): string {
  let inner = content.content;
  while (inner.length === 1 && inner[0] && !inner[0].isTextblock) inner = inner[0].children;
  const left = Array.from({ length: openStart }, (_, at) => $from.index($from.depth - openStart + 1 + at));
  return (inner.length === 1 ? inner : content.content)
    .map((node, at) => blockOf(node, at === 0 ? left : []))
    .join("\n\n");
}
