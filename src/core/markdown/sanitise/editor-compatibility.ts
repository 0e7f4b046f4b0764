/*
 * Takes stored HTML through one parsed tree: unwanted elements go, old task lines and upload paths
 * get their present form, attributes are filtered, and the serialised result passes through
 * DOMPurify. The helpers change that tree in place, so each step works on what the earlier ones
 * left.
 */
import DOMPurify from "dompurify";
import { safeNoteUrl } from "../addresses";
import { HANDLE, TASK, taskContent, taskIsDone } from "../note-elements";
import { keptStyle } from "./keptStyle";

const REMOVED_ELEMENTS = [
  "script, style, iframe, object, embed, form, svg, math",
  "base, meta, link, noscript, noembed, noframes, template, xmp, plaintext",
].join(", ");

const REMOVED_ATTRIBUTES = new Set(["srcdoc", "class", "data-note-block", "formaction", "xlink:href"]);

/** The older editor's task line as a task list of one item, the way the current editor holds it. */
function toTaskList(line: HTMLElement): HTMLElement {
  const document = line.ownerDocument;
  const list = document.createElement("ul");
  list.dataset.type = "taskList";
  const item = document.createElement("li");
  item.dataset.type = "taskItem";
  item.dataset.checked = String(taskIsDone(line));
  const text = document.createElement("p");
  // Clones leave the old line whole until the caller replaces it. The inputs among them are
  // dropped below, as data-checked on the item already holds the state.
  text.append(...taskContent(line).map((node) => node.cloneNode(true)));
  for (const input of text.querySelectorAll("input")) input.remove();
  const body = document.createElement("div");
  body.append(text);
  item.append(body);
  list.append(item);
  return list;
}

function restoreUploadPath(image: HTMLElement) {
  const uploadPath = image.dataset.noteImageUrl ?? "";
  if (safeNoteUrl(uploadPath, true)) image.setAttribute("src", uploadPath);
  delete image.dataset.noteImageUrl;
}

/**
 * A refused href costs only the attribute, so a link's text stays. A refused src takes the whole
 * element away.
 */
function cleanAttributes(element: Element) {
  // Copied first: the attribute list is live, and removing an entry while walking it would skip
  // the next.
  for (const { name, value } of [...element.attributes]) {
    if (/^on/i.test(name) || REMOVED_ATTRIBUTES.has(name)) element.removeAttribute(name);
    else if (name === "href" && !safeNoteUrl(value)) element.removeAttribute(name);
    else if (name === "src" && !safeNoteUrl(value, true)) element.remove();
    else if (name === "style") {
      const style = element instanceof HTMLElement ? keptStyle(element) : undefined;
      if (style) element.setAttribute(name, style);
      else element.removeAttribute(name);
    }
  }
}

/** Stored note HTML, of whatever age, made safe to show and in the form that the current editor reads. */
export function sanitizeLegacyNoteHtml(html: string): string {
  const { body } = new DOMParser().parseFromString(html, "text/html");
  const all = (selector: string) => body.querySelectorAll<HTMLElement>(selector);

  for (const element of all(`${REMOVED_ELEMENTS}, ${HANDLE}`)) element.remove();
  for (const line of all(TASK)) line.replaceWith(toTaskList(line));
  // Has to come before the attributes are filtered, or an image whose old src is refused would be
  // gone before its upload path could replace it.
  for (const image of all("img[data-note-image-url]")) restoreUploadPath(image);
  for (const element of all("*")) cleanAttributes(element);

  return DOMPurify.sanitize(body.innerHTML, { ADD_ATTR: ["target", "contenteditable", "colwidth"] });
}
