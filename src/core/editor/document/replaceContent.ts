import { attachNoteImage } from "../../markdown/attachNoteImage";
import { htmlOf } from "../../markdown/normalise/normalise-editor-html";
import { normaliseNodes } from "../../markdown/normalise/normaliseNodes";
import { HANDLE, isElement } from "../../markdown/note-elements";

const formOf = (node: Node) => htmlOf(normaliseNodes([node], { keepListMarkers: true }));

/** Fills the document anew. Blocks that stay the same are left alone, with their images and folded headings. */
export function replaceContent(root: HTMLElement, html: string) {
  for (const handle of root.querySelectorAll(HANDLE)) handle.remove();
  const template = document.createElement("template");
  template.innerHTML = html;
  // Line ends between the blocks of stored HTML are no text.
  const next = [...template.content.childNodes].filter((node) => isElement(node) || node.textContent?.trim());
  const old = [...root.childNodes];
  const nextForms = next.map(formOf);
  const oldForms = old.map(formOf);

  let same = 0;
  while (same < Math.min(old.length, next.length) && oldForms[same] === nextForms[same]) same += 1;
  let sameAtEnd = 0;
  while (
    sameAtEnd < Math.min(old.length, next.length) - same &&
    oldForms.at(-1 - sameAtEnd) === nextForms.at(-1 - sameAtEnd)
  ) {
    sameAtEnd += 1;
  }

  for (const node of old.slice(same, old.length - sameAtEnd)) node.remove();
  const fresh = next.slice(same, next.length - sameAtEnd);
  for (const image of template.content.querySelectorAll("img")) {
    attachNoteImage(image, image.dataset.noteImageUrl ?? image.getAttribute("src") ?? "");
  }
  if (same > 0) old[same - 1]?.after(...fresh);
  else root.prepend(...fresh);
}
