/*
 * Turns a stored note into an editor document, and any later state of it back into Markdown and
 * HTML. The document comes from the HTML if there is some, otherwise from the Markdown. Writing
 * compares the blocks with those read from the Markdown, so that source can be kept. Work on
 * single blocks is cached by node and shared by reading and writing.
 */
import { DOMSerializer, type Node, DOMParser as NodeParser, type Schema } from "@tiptap/pm/model";
import { showSigns } from "@/core/markdown/escapes";
import { inertDocument } from "@/core/markdown/inertDocument";
import { withoutEscape } from "@/core/markdown/read/markdownToHtml";
import { hideText } from "@/core/markdown/read/markup-in-text";
import { readBlocks } from "@/core/markdown/read/readBlocks";
import { sanitizeLegacyNoteHtml } from "@/core/markdown/sanitise";
import { keepSource } from "@/core/markdown/source/keepSource";
import { splitBlock } from "@/core/markdown/source/lines";
import { normaliseStoredImageHtml } from "../image-addresses";
import { hideNoteText } from "./hideNoteText";
import { readEditorBlock, readLine } from "./read-editor-block";
import { writeBlock } from "./writeBlock";

/** Untouched blocks stay the same objects, so a key costs the work for one block. */
function oncePerNode<Result>(work: (node: Node) => Result) {
  const results = new WeakMap<Node, Result>();
  // Nodes are immutable, so a result holds as long as its node lives, and the weak map lets it go
  // with the node.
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
  // An image shown from `/api/notes/images/a.png` is stored as `/uploads/a.png`.
  return normaliseStoredImageHtml(element.outerHTML);
});

const lengthOf = oncePerNode((node) => node.textBetween(0, node.content.size, undefined, " ").length);

/**
 * Inside a block each leaf, such as a line break, counts as one character; the borders between
 * blocks count nothing.
 */
export const countCharacters = (doc: Node) => doc.children.reduce((sum, node) => sum + lengthOf(node), 0);

function parse(schema: Schema, html: string): Node {
  const holder = inertDocument().createElement("div");
  holder.innerHTML = showSigns(html);
  return NodeParser.fromSchema(schema).parse(holder, { preserveWhitespace: true });
}

function readMarkdown(schema: Schema, markdown: string, formatted: string) {
  const blocks = readBlocks(hideNoteText(markdown, formatted), readEditorBlock);
  const doc = parse(schema, blocks.map((block) => block.html).join(""));
  // Pairs blocks and nodes by position, so the HTML of each block must parse to exactly one
  // top-level node. One more or less would give all later blocks the wrong source.
  const sources = blocks.map(({ from, to }, at) => ({ from, to, ...writtenOf(doc.child(at)) }));
  const rewrite = (text: string, kind: string) => {
    const line = readLine(hideText(kind === "paragraph" ? withoutEscape(text) : text));
    return writeBlock(parse(schema, `<p>${line}</p>`).child(0));
  };
  return { doc, write: keepSource(markdown, sources, rewrite) };
}

const isBlank = (node: Node) => writtenOf(node).lines.every(({ sign, text }) => !(sign + text).trim());

/** A copied text as blocks of a note. */
export function readCopiedText(schema: Schema, text: string): Node {
  const html = readBlocks(hideText(text, true), readEditorBlock).map((block) => block.html);
  return parse(schema, html.join(""));
}

/**
 * A stored note as the editor's document, and the way from any later state of it back to the stored forms. Where its
 * HTML was dropped, `formatted` is the last one there was.
 */
export function openNoteDocument(schema: Schema, markdown: string, html: string, formatted = html) {
  let read: ReturnType<typeof readMarkdown> | undefined;
  const readOnce = () => {
    // A note opened from its HTML has its Markdown read only at the first write, and later writes
    // reuse that reading.
    read ??= readMarkdown(schema, markdown, formatted);
    return read;
  };
  return {
    doc: html ? parse(schema, sanitizeLegacyNoteHtml(html)) : readOnce().doc,
    // Blank blocks are left out of the Markdown but stay in the HTML.
    write: (doc: Node) => ({
      markdown: readOnce().write(doc.children.filter((node) => !isBlank(node)).map(writtenOf)),
      html: doc.children.map(htmlOf).join(""),
    }),
  };
}
