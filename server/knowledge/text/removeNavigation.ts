const TO_NEIGHBOUR = /^\W*(?:[上下]一[页章节]|前へ|次へ|prev(?:ious)?|next)\W*$/i;
/** Of what leads from one page of a manual to the next, with their titles. */
const MOST_SIGNS = 200;

const isToNeighbour = (link: Element) =>
  /\b(?:prev(?:ious)?|next)\b/i.test(link.getAttribute("rel") ?? "") ||
  TO_NEIGHBOUR.test(link.textContent?.trim() ?? "");

/** A sentence may also lead to the next chapter, and is none. */
function isNavigation(box: Element | null): box is Element {
  const text = box?.textContent?.trim() ?? "";
  return text !== "" && text.replace(/\s+/g, "").length < MOST_SIGNS && !/[。！？.!?]$/.test(text);
}

/** The way from a page to its neighbours leads nowhere once the page is a text of its own. */
export function removeNavigation(root: Element) {
  for (const link of [...root.querySelectorAll("a[href]")].filter(isToNeighbour)) {
    const box = [link.closest("table"), link.closest("p, div, center")].find(isNavigation);
    if (box && box !== root && root.contains(box)) box.remove();
  }
}
