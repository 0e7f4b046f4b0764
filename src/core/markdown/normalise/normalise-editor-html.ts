import { inertDocument } from "../inertDocument";
import { type NormalisingOptions, normaliseNodes } from "./normaliseNodes";

/** The nodes of a piece of HTML as a note may hold them, ready to be inserted. */
export function normaliseEditorNodes(html: string, options?: NormalisingOptions): Node[] {
  return normaliseNodes(new DOMParser().parseFromString(html, "text/html").body.childNodes, options);
}

export function normaliseEditorHtml(html: string, options?: NormalisingOptions): string {
  return htmlOf(normaliseEditorNodes(html, options));
}

/** The text from which the parser makes these nodes again. */
export function htmlOf(nodes: Node[]): string {
  const container = inertDocument().createElement("div");
  container.append(...nodes);
  return serialise(container);
}

/** An element's inner HTML. The parser drops one line feed right behind a `pre` tag, so a first one is doubled. */
export const serialise = (element: HTMLElement) =>
  element.innerHTML.replace(/<pre([^>]*)>\n/g, "<pre$1>\n\n");
