import { isCopiedText, pickPastedImage, readClipboardImage } from "../../markdown/editor-shared";
import { TASK } from "../../markdown/note-elements";
import { insertText } from "../document/insert-text";
import { paragraphOf } from "../document/paragraphs";
import { currentBlock } from "../document/selection";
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

function insertCopiedText(session: EditorSession, html: string, text: string) {
  const block = currentBlock(session.root);
  // Code lives by its blanks and line ends, which only the plain text is sure to have.
  const isPlain = !html || (text && block?.localName === "pre");
  const isInItem = block?.matches(`li, ${TASK}`);
  const nodes = isPlain ? (isInItem ? linesOf(text) : []) : readForeignHtml(html);
  if (!nodes.length && !text) return;
  session.changeAndSave(() => {
    if (nodes.length) insertNodes(session.root, nodes);
    else insertText(session.root, text);
  });
}

/** Text comes first. Otherwise an image is stored, and when none comes of it, whatever else the clipboard holds is inserted. */
export async function paste(event: ClipboardEvent, session: EditorSession) {
  const { clipboardData } = event;
  if (!clipboardData) return;
  event.preventDefault();
  const html = clipboardData.getData("text/html");
  const text = clipboardData.getData("text/plain");
  const file = pickPastedImage(clipboardData);
  const isImage = !isCopiedText(html) && (file || /<img\b/i.test(html));
  if (isImage && (await insertImage(session, file ?? (await readClipboardImage())))) return;
  if (session.isMounted) insertCopiedText(session, html, text);
}
