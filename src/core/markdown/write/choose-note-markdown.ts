import { inertDocument } from "../inertDocument";
import { serialise } from "../normalise/normalise-editor-html";
import { normaliseNodes } from "../normalise/normaliseNodes";
import { CARET_HOLD, HANDLE, isElement } from "../note-elements";
import { partParagraph, type WrittenBlock } from "../source/lines";
import { openNoteText, writeWhole } from "../source/open-note-text";
import { htmlToNoteMarkdown } from "./html-to-note-markdown";
import { plainTextToNoteMarkdown } from "./plainTextToNoteMarkdown";

/** The text on the screen. The glyphs of the drag handles belong to the editor. */
function renderedText(root: HTMLElement): string {
  // biome-ignore lint/performance/useDomNodeTextContent: only the rendered text has the lines as they are shown
  const text = root.innerText.replaceAll(CARET_HOLD, "");
  return (root.querySelector(HANDLE) ? text.replaceAll("⠿", "") : text).trimEnd();
}

function textWithFoldedBlocks(root: HTMLElement): string {
  const folded = root.querySelectorAll("[hidden]");
  for (const block of folded) block.removeAttribute("hidden");
  const text = renderedText(root);
  for (const block of folded) block.setAttribute("hidden", "");
  return text;
}

const significant = (text: string) => text.replace(/[\s\u200b#>*_`~\-[\](){}.,，。；、:：!?！？|\\/]/g, "");

/** Whether every line that the user sees stands in what would be saved. */
function covers(candidate: string, visible: string): boolean {
  let position = 0;
  return visible.split("\n").every((text) => {
    const line = significant(text);
    if (line.length < 2) return true;
    // The lines come in order, so the next one mostly stands right behind the last.
    const found = candidate.indexOf(line, position);
    if (found < 0) return candidate.includes(line);
    position = found;
    return true;
  });
}

interface ReadBlock {
  source: string;
  html: string;
  written: WrittenBlock[];
  /** What a reader of the Markdown would see, for the comparison with the screen. */
  visible: string;
}

const readBlocks = new WeakMap<Node, ReadBlock>();

/** Reads one block of a document. A key press changes one of many, so the others are remembered. */
function readBlock(node: Node): ReadBlock {
  const source = isElement(node) ? node.outerHTML : (node.textContent ?? "");
  const known = readBlocks.get(node);
  if (known?.source === source) return known;
  const clean = inertDocument().createElement("div");
  clean.append(...normaliseNodes([node], { keepListMarkers: true }));
  clean.normalize();
  const written = writeWhole([...clean.childNodes]);
  const block = {
    source,
    html: serialise(clean),
    written: written.kind === "p" ? partParagraph(written) : [written],
    visible: significant(htmlToNoteMarkdown(clean, { visibleOnly: true })),
  };
  readBlocks.set(node, block);
  return block;
}

export interface NoteDocument {
  markdown: string;
  html: string;
}

/** What an editor's document is saved as. When neither way of writing keeps every visible word, the words win. */
export function readNoteDocument(root: HTMLElement, write: (blocks: WrittenBlock[]) => string): NoteDocument {
  for (const box of root.querySelectorAll("input")) box.toggleAttribute("checked", box.checked);
  const blocks = [...root.childNodes].map(readBlock);
  const html = blocks.map((block) => block.html).join("");
  const visible = renderedText(root);
  if (!visible || covers(blocks.map((block) => block.visible).join(""), visible)) {
    return { markdown: write(blocks.flatMap((block) => block.written)), html };
  }
  if (covers(significant(htmlToNoteMarkdown(root, { visibleOnly: true })), visible)) {
    return { markdown: htmlToNoteMarkdown(root), html };
  }
  return { markdown: plainTextToNoteMarkdown(textWithFoldedBlocks(root)), html };
}

export const chooseNoteMarkdown = (root: HTMLElement) =>
  readNoteDocument(root, openNoteText("").write).markdown;
