import { inertDocument } from "../inertDocument";
import { markupIn } from "./markup-in-text";

const SIGNS = { em: "*", s: "~~" };

/**
 * The elements that a copied text gives when it is read as Markdown, which it may not be. So its stars and tildes stay
 * text where typing them would format nothing.
 */
export function formatLikeTyped(html: string): HTMLElement {
  const holder = inertDocument().createElement("div");
  holder.innerHTML = html;
  for (const element of holder.querySelectorAll<HTMLElement>("em, s")) {
    const sign = SIGNS[element.localName as keyof typeof SIGNS];
    const text = element.textContent;
    const before = element.previousSibling?.textContent?.slice(-1) ?? "";
    const behind = element.nextSibling?.textContent?.slice(0, 1) ?? "";
    const stays = markupIn(before + sign + text + sign + behind).some((markup) => markup.text === text);
    if (!stays) element.replaceWith(sign, ...element.childNodes, sign);
  }
  return holder;
}
