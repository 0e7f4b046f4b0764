import { inertDocument } from "../inertDocument";
import { normaliseEditorNodes } from "../normalise/normalise-editor-html";
import { isElement } from "../note-elements";
import { readInline } from "../read/inline";
import { readBlock } from "../read/markdownToHtml";
import { type PlacedBlock, readBlocks } from "../read/readBlocks";
import { writeBlock } from "../write/html-to-note-markdown";
import { writeContent } from "../write/inline";
import { keepSource } from "./keepSource";
import { type Line, splitBlock, type WrittenBlock } from "./lines";

/** One block as it stands, also where it holds no text yet. */
export function writeWhole(nodes: Node[]): WrittenBlock {
  const kind = nodes[0]?.nodeName.toLowerCase() ?? "";
  const written = nodes.flatMap((node) => writeBlock(node, { asItStands: true }));
  // Of typed breaks only the last ends the paragraph. Stored lines have none, at most foreign line ends.
  const hasBreak = nodes.some((node) => isElement(node) && node.matches("p") && node.querySelector("br"));
  const end = hasBreak ? /\n[^\S\n]*$/ : undefined;
  return splitBlock(kind === "pre" ? "codeBlock" : kind, written.join("\n\n"), end);
}

function rewriteLine(text: string): string {
  const line = inertDocument().createElement("p");
  line.innerHTML = readInline(text);
  return writeContent(line.childNodes);
}

const EMPTY_LINE = "<p><br></p>";

const markOf = ({ indent, sign }: Line) => indent + sign;

/** A stored text as the editor shows it, and the way to write what has become of it. */
export function openNoteText(markdown: string) {
  const places = readBlocks(markdown, readBlock).flatMap((block, at, blocks) => {
    const gap = markdown.slice(blocks[at - 1]?.to ?? block.from, block.from);
    // Two line feeds part two blocks, and two more are an empty line between them.
    const space = Math.max(0, Math.floor(gap.split("\n").length / 2 - 1.5));
    return [...Array<PlacedBlock>(space).fill({ ...block, html: EMPTY_LINE }), block];
  });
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
  /** Empty lines are stored as space above the next block. Those at the beginning and the end are not. */
  function storedBlocks<Block extends WrittenBlock>(blocks: Block[]) {
    const stored: Block[] = [];
    let space = 0;
    for (const block of blocks.map(withoutBegunLines)) {
      if (block.lines.length) {
        stored.push({ ...block, space: stored.length && space });
        space = 0;
      } else if (block.kind === "p") space += 1;
    }
    return stored;
  }

  const write = keepSource(markdown, storedBlocks(loaded), rewriteLine);
  return { html: html || EMPTY_LINE, write: (blocks: WrittenBlock[]) => write(storedBlocks(blocks)) };
}
