import { ownPicturesIn, readPicture } from "../../copied-pictures";
import { uploadPathOf } from "../../markdown/addresses";
import { isCopiedText, pickPastedImage, readClipboardImage } from "../../markdown/editor-shared";
import { showSigns } from "../../markdown/escapes";
import { inertDocument } from "../../markdown/inertDocument";
import { normaliseNodes } from "../../markdown/normalise/normaliseNodes";
import { isElement, TASK } from "../../markdown/note-elements";
import { readInline } from "../../markdown/read/inline";
import { markdownToHtml } from "../../markdown/read/markdownToHtml";
import { hideText } from "../../markdown/read/markup-in-text";
import { deleteSelection } from "../document/delete-selection";
import { insertText } from "../document/insert-text";
import { paragraphOf } from "../document/paragraphs";
import { readPositions, restorePositions } from "../document/positions";
import { replaceContent } from "../document/replaceContent";
import { currentBlock, elementAround } from "../document/selection";
import { insertImage } from "../files/uploads";
import type { EditorSession } from "../session";
import { readForeignHtml } from "./foreign-html";
import { insertNodes } from "./insertNodes";

/** The lines of a plain text, where they should become blocks. */
const linesOf = (text: string) =>
  text
    .split(/[\r\n]+/)
    .filter((line) => line.trim())
    .map((line) => paragraphOf([document.createTextNode(line)]));

interface Copied {
  html: string;
  text: string;
}

/** What a transfer carries. It can be read only while its event lasts. */
export const readCopied = (transfer: DataTransfer): Copied => ({
  html: transfer.getData("text/html"),
  text: transfer.getData("text/plain"),
});

/** Parts a copy from the pictures that the text cannot keep by their addresses. */
export function partOwnPictures({ html, text }: Copied): [Copied, HTMLImageElement[]] {
  const page = new DOMParser().parseFromString(html, "text/html");
  const pictures = ownPicturesIn(page, (address) => uploadPathOf(address) !== undefined);
  if (pictures.length === 0) return [{ html, text }, pictures];
  for (const picture of pictures) picture.remove();
  return [{ html: page.body.innerHTML, text }, pictures];
}

/** Stores them like picked ones. Where the first is refused, the user has been told for all. */
export async function insertPictures(session: EditorSession, pictures: HTMLImageElement[]) {
  for (const { src, alt } of pictures) {
    const file = await readPicture(src, alt).catch(() => undefined);
    if (session.isMounted && file && !(await insertImage(session, file))) return;
  }
}

/** Puts copied text in the place of the selection. */
export function insertCopied(root: HTMLElement, { html, text }: Copied) {
  deleteSelection(root);
  const block = currentBlock(root);
  // Code lives by its blanks and line ends, which only the plain text is sure to have.
  const isPlain = !html || (text && block?.localName === "pre");
  const isInItem = block?.matches(`li, ${TASK}`);
  // A description does not show dark words lighter on a dark page.
  const nodes = isPlain ? (isInItem ? linesOf(text) : []) : readForeignHtml(html, { keepsNames: false });
  if (nodes.length) insertNodes(root, nodes);
  else if (text) insertText(root, text);
}

/** What a plain text says as Markdown. None where it has no markup. */
function readMarkup(text: string): Node[] {
  const markdown = hideText(text.replace(/\r\n?/g, "\n"), true);
  // A piece of a line begins no block.
  const html = markdown.trim().includes("\n") ? markdownToHtml(markdown) : readInline(markdown);
  const holder = inertDocument().createElement("div");
  holder.innerHTML = showSigns(html);
  const nodes = normaliseNodes(holder.childNodes, { keepListMarkers: true });
  const isMarkup = (node: Node) => isElement(node) && (node.localName !== "p" || node.childElementCount > 0);
  return nodes.some(isMarkup) ? nodes : [];
}

/** Pastes, and then formats a plain text by its signs, as a step of its own: an undo gives back what was copied. */
function pasteCopied(session: EditorSession, copied: Copied) {
  const { root } = session;
  const { html } = session.read();
  const place = readPositions(root);
  session.changeAndSave(() => insertCopied(root, copied));
  const isCode = elementAround(getSelection()?.anchorNode)?.closest("pre, code");
  const nodes = copied.html || isCode ? [] : readMarkup(copied.text);
  if (!place || !nodes.length) return;
  session.changeAndSave(() => {
    replaceContent(root, html);
    restorePositions(root, place);
    insertNodes(root, nodes);
  });
}

/** Text comes first. Otherwise an image is stored, and when none comes of it, whatever else the clipboard holds is inserted. */
export async function paste(event: ClipboardEvent, session: EditorSession) {
  const { clipboardData } = event;
  if (!clipboardData) return;
  event.preventDefault();
  const copied = readCopied(clipboardData);
  const file = pickPastedImage(clipboardData);
  const isImage = !isCopiedText(copied.html) && (file || /<img\b/i.test(copied.html));
  if (isImage && (await insertImage(session, file ?? (await readClipboardImage())))) return;
  if (!session.isMounted) return;
  const [rest, pictures] = partOwnPictures(copied);
  pasteCopied(session, rest);
  // That of a file was refused already.
  if (!file) await insertPictures(session, pictures);
}
