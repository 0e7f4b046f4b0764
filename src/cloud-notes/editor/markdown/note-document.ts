import { DOMSerializer, Fragment, type Node, DOMParser as NodeParser, type Schema } from "@tiptap/pm/model";
import { inertDocument } from "@/core/markdown/inertDocument";
import { readBlocks } from "@/core/markdown/read/readBlocks";
import { sanitizeLegacyNoteHtml } from "@/core/markdown/sanitise";
import { keepSource } from "@/core/markdown/source/keepSource";
import { splitBlock } from "@/core/markdown/source/lines";
import { normaliseStoredImageHtml } from "../image-addresses";
import { formatNode } from "./format-markup";
import { readEditorBlock, readLine } from "./read-editor-block";
import { writeBlock } from "./writeBlock";

/** Untouched blocks stay the same objects, so a key costs the work for one block. */
function oncePerNode<Result>(work: (node: Node) => Result) {
  const results = new WeakMap<Node, Result>();
  return (node: Node): Result => {
    const result = results.get(node) ?? work(node);
    results.set(node, result);
    return result;
  };
}

const writtenOf = oncePerNode((node) => splitBlock(node.type.name, writeBlock(node)));

const htmlOf = oncePerNode((node) => {
  const serializer = DOMSerializer.fromSchema(node.type.schema);
  const element = serializer.serializeNode(node, { document: inertDocument() }) as HTMLElement;
  // Somebody has taken the format back.
  if (formatNode(node) !== node) element.dataset.signs = "text";
  return normaliseStoredImageHtml(element.outerHTML);
});

const lengthOf = oncePerNode((node) => node.textBetween(0, node.content.size, undefined, " ").length);

export const countCharacters = (doc: Node) => doc.children.reduce((sum, node) => sum + lengthOf(node), 0);

function parse(schema: Schema, html: string): Node {
  const holder = inertDocument().createElement("div");
  holder.innerHTML = html;
  return NodeParser.fromSchema(schema).parse(holder, { preserveWhitespace: true });
}

/** Older notes hold their markup as text. It is formatted, but where it was to stay text. */
function readHtml(schema: Schema, html: string): Node {
  const doc = parse(schema, html);
  if (!html.includes("data-signs")) return formatNode(doc);
  const holder = inertDocument().createElement("div");
  holder.innerHTML = html;
  const blocks = [...holder.children].map((block) => block.matches("[data-signs=text]"));
  const isText = (at: number) => blocks.length === doc.childCount && blocks[at];
  return doc.copy(Fragment.from(doc.children.map((node, at) => (isText(at) ? node : formatNode(node)))));
}

function readMarkdown(schema: Schema, markdown: string) {
  const blocks = readBlocks(markdown, readEditorBlock);
  const doc = parse(schema, blocks.map((block) => block.html).join(""));
  const sources = blocks.map(({ from, to }, at) => ({ from, to, ...writtenOf(doc.child(at)) }));
  const rewrite = (text: string) => writeBlock(parse(schema, `<p>${readLine(text)}</p>`).child(0));
  return { doc, write: keepSource(markdown, sources, rewrite) };
}

const isBlank = (node: Node) => writtenOf(node).lines.every(({ sign, text }) => !(sign + text).trim());

/** A stored note as the editor's document, and the way from any later state of it back to the stored forms. */
export function openNoteDocument(schema: Schema, markdown: string, html: string) {
  let read: ReturnType<typeof readMarkdown> | undefined;
  const readOnce = () => {
    read ??= readMarkdown(schema, markdown);
    return read;
  };
  return {
    doc: html ? readHtml(schema, sanitizeLegacyNoteHtml(html)) : readOnce().doc,
    write: (doc: Node) => ({
      markdown: readOnce().write(doc.children.filter((node) => !isBlank(node)).map(writtenOf)),
      html: doc.children.map(htmlOf).join(""),
    }),
  };
}
