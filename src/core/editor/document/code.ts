import { CHIP, isElement } from "../../markdown/note-elements";
import { dropInlineFormats, wrapContent } from "./blocks";

const OBJECTS = `img, ${CHIP}`;
const TEXT_FORMATS = "b, strong, i, em, s, strike, code, span:not([data-note-attachment-id])";

/** A block of code is plain text. Images and files stand beside it. */
export function tidyCodeBlock(block: HTMLElement) {
  dropInlineFormats(block, `a, ${TEXT_FORMATS}`);
  while (isElement(block.firstChild) && block.firstChild.matches(OBJECTS)) block.before(block.firstChild);
  block.after(...block.querySelectorAll(OBJECTS));
}

/** Ends a format before each such object in it, and begins it anew behind the object. */
function standApart(format: Element, objects: string) {
  let part = format;
  for (const object of format.querySelectorAll(objects)) {
    const range = document.createRange();
    range.setStartAfter(object);
    range.setEnd(part, part.childNodes.length);
    const rest = part.cloneNode() as Element;
    rest.append(range.extractContents());
    part.after(object, rest);
    part = rest;
  }
}

/** A link can hold code but no image and no file, and a piece of code holds nothing but text. */
export function tidyLinksAndCode(root: HTMLElement) {
  for (const code of root.querySelectorAll("code")) {
    dropInlineFormats(code, TEXT_FORMATS);
    const links = code.querySelectorAll("a");
    standApart(code, `a, ${OBJECTS}`);
    for (const link of links) wrapContent(link, "code");
  }
  for (const link of root.querySelectorAll("a")) standApart(link, OBJECTS);
}
