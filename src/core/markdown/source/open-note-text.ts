import { inertDocument } from "../inertDocument";
import { normaliseEditorNodes } from "../normalise/normalise-editor-html";
import { readInline } from "../read/inline";
import { readBlock } from "../read/markdownToHtml";
import { readBlocks } from "../read/readBlocks";
import { writeBlock } from "../write/html-to-note-markdown";
import { writeContent } from "../write/inline";
import { keepSource } from "./keepSource";
import { type Line, splitBlock, type WrittenBlock } from "./lines";

/** One block as it stands, also where it holds no text yet. */
export function writeWhole(nodes: Node[]): WrittenBlock {
  const kind = nodes[0]?.nodeName.toLowerCase() ?? "";
  const written = nodes.flatMap((node) => writeBlock(node, { asItStands: true }));
  return splitBlock(kind === "pre" ? "codeBlock" : kind, written.join("\n\n"));
}

function rewriteLine(text: string): string {
  const line = inertDocument().createElement("p");
  line.innerHTML = readInline(text);
  return writeContent(line.childNodes);
}

const markOf = ({ indent, sign }: Line) => indent + sign;

/** A stored text as the editor shows it, and the way to write what has become of it. */
export function openNoteText(markdown: string) {
  const places = readBlocks(markdown, readBlock);
  const html = places.map((block) => block.html).join("");
  const nodes = normaliseEditorNodes(html, { keepListMarkers: true });
  const loaded = places.map(({ from, to }, at) => ({ from, to, ...writeWhole(nodes.slice(at, at + 1)) }));

  /** An item that somebody only began is not stored, unless the text had such items before. */
  const emptyMarks = new Set(
    loaded.flatMap(({ lines }) => lines.filter(({ sign, text }) => sign && !text)).map(markOf),
  );
  const withoutBegunLines = <Block extends WrittenBlock>(block: Block): Block => {
    if (block.kind === "codeBlock") return block;
    const end = block.lines.findLastIndex((line) => line.text.trim() || emptyMarks.has(markOf(line))) + 1;
    return end === block.lines.length ? block : { ...block, lines: block.lines.slice(0, end) };
  };
  const storedBlocks = <Block extends WrittenBlock>(blocks: Block[]) =>
    blocks.map(withoutBegunLines).filter(({ lines }) => lines.length);

  const write = keepSource(markdown, storedBlocks(loaded), rewriteLine);
  return { html: html || "<p><br></p>", write: (blocks: WrittenBlock[]) => write(storedBlocks(blocks)) };
}
