/** The elements of a note that are more than their tag: drag handles, attachment chips and task lines. */

export const HANDLE = "[data-note-drag-handle]";
export const CHIP = "[data-note-attachment-id]";
export const TASK = "[data-note-task]";

/** An invisible character that keeps the caret inside or outside of a format. It is not written to Markdown. */
export const CARET_HOLD = "\u200b";

export const isElement = (node: Node | null | undefined): node is HTMLElement => node instanceof HTMLElement;

export const isList = (node: Node | null | undefined): node is HTMLUListElement | HTMLOListElement =>
  isElement(node) && /^[uo]l$/.test(node.localName);

export const isHandle = (node: Node) => isElement(node) && node.matches(HANDLE);

/** The name of a chip, also of one whose attributes were lost on the way. */
export const attachmentName = (chip: HTMLElement) =>
  chip.dataset.noteAttachmentName || chip.textContent?.replace(/^\s*📎\s*/u, "").trim() || "附件";

export const taskIsDone = (task: HTMLElement) =>
  task.querySelector<HTMLInputElement>("input[type=checkbox]")?.checked ?? false;

/**
 * What a task line says. Its text stands in a span behind the box; typing can put text beside that span, which
 * then counts as well.
 */
export function taskContent(task: HTMLElement): Node[] {
  const nodes = [...task.childNodes].filter((node) => !(node instanceof HTMLInputElement) && !isHandle(node));
  const telling = nodes.filter(
    (node) => node.textContent?.trim() || (isElement(node) && node.localName !== "br"),
  );
  const [text] = telling;
  const isPlainSpan = isElement(text) && text.localName === "span" && !text.matches(CHIP);
  return telling.length === 1 && isPlainSpan ? [...text.childNodes] : nodes;
}

interface Attachment {
  id: number;
  name: string;
  mime: string;
}

export function createChip(document: Document, { id, name, mime }: Attachment): HTMLElement {
  const chip = document.createElement("span");
  chip.setAttribute("contenteditable", "false");
  chip.dataset.noteAttachmentId = String(id);
  chip.dataset.noteAttachmentName = name;
  chip.dataset.noteAttachmentMime = mime;
  chip.className = "cloud-note-attachment";
  chip.textContent = `📎 ${name}`;
  return chip;
}

export function createTaskLine(
  document: Document,
  content: Iterable<Node | string>,
  done = false,
): HTMLElement {
  const line = document.createElement("div");
  line.dataset.noteTask = "true";
  const box = document.createElement("input");
  box.type = "checkbox";
  box.setAttribute("contenteditable", "false");
  box.toggleAttribute("checked", done);
  const text = document.createElement("span");
  text.append(...content);
  line.append(box, text);
  return line;
}
