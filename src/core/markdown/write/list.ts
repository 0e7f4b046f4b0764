import { isElement, isList } from "../note-elements";
import { type WritingOptions, withoutBreaks, writeContent } from "./inline";

function wholeNumber(text: string | null, fallback: number) {
  const number = Number.parseInt(text ?? "", 10);
  return Number.isNaN(number) ? fallback : number;
}

export function writeList(list: HTMLElement, options: WritingOptions, depth = 0): string[] {
  const lines: string[] = [];
  const ordered = list.localName === "ol";
  let counter = ordered ? wholeNumber(list.getAttribute("start"), 1) : 1;
  // Without an item before it, a nested list has nothing to hang on.
  const nest = (nested: HTMLElement) =>
    lines.push(...writeList(nested, options, depth + (lines.length ? 1 : 0)));

  for (const child of list.children) {
    // The browser's own indenting puts a nested list beside the item that it belongs to.
    if (isList(child)) nest(child);
    if (!isElement(child) || child.localName !== "li") continue;

    const nested = [...child.childNodes].filter(isList);
    const own = [...child.childNodes].filter((node) => !isList(node));
    const content = withoutBreaks(writeContent(own, options));
    const text = options.asItStands ? content : content.trimEnd();
    if (text || options.asItStands) {
      const number = wholeNumber(child.getAttribute("value"), counter);
      counter = number + 1;
      // A dash before a box would make a task of the item.
      const bullet = /^\[[ xX]\] /.test(text) ? "*" : "-";
      lines.push(`${"  ".repeat(depth)}${ordered ? `${number}.` : bullet} ${text}`);
    }
    for (const deeper of nested) nest(deeper);
  }
  return lines;
}
