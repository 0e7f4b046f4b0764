import DOMPurify from "dompurify";
import READING_STYLE from "./reading-style.css?raw";

const POLICY =
  "default-src 'none'; img-src data: blob:; style-src 'unsafe-inline'; font-src 'none'; media-src 'none'; " +
  "object-src 'none'; frame-src 'none'; form-action 'none'; base-uri 'none'";

const HEAD_BLOCK =
  '<meta charset="utf-8"><meta name="viewport" content="width=device-width,initial-scale=1">' +
  `<meta http-equiv="Content-Security-Policy" content="${POLICY}">` +
  `<meta name="referrer" content="no-referrer"><base target="_blank"><style>${READING_STYLE}</style>`;

/** The frame is as high as its content: content as high as the frame would make both grow without end. */
const withoutViewportHeights = (css: string) => css.replace(/(height\s*:\s*[\d.]+)[dsl]?vh\b/gi, "$1px");

/** The reading style's limit wins over that of a picture or table, so a card of 600 px would be as wide as the page. */
function keepOwnLimits(root: HTMLElement) {
  for (const box of root.querySelectorAll<HTMLElement>("img[style], table[style]")) {
    const { maxWidth } = box.style;
    if (!maxWidth.endsWith("px")) continue;
    // As text, since a change through `style` loses backgrounds that hold a variable.
    box.setAttribute("style", `--widest:min(100%,${maxWidth});${box.getAttribute("style")}`);
  }
}

/** Chinese wraps between any two characters, so that beside a wide column another would shrink to one of them. */
function keepColumnsReadable(root: HTMLElement) {
  const texts = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    if (!/\p{Script=Han}{4}/u.test(texts.currentNode.nodeValue ?? "")) continue;
    const cell = texts.currentNode.parentElement?.closest<HTMLElement>("td, th");
    if (cell) cell.style.minWidth ||= "4em";
  }
}

/** The block goes into the parsed head, not after some text that looks like one: a mail cannot swallow the policy. */
export function buildMailBodyDocument(html: string) {
  // Parsing is inert, and takes out the mail's own meta and base elements with its scripts.
  const root = DOMPurify.sanitize(html || "<p></p>", {
    WHOLE_DOCUMENT: true,
    RETURN_DOM: true,
  }) as HTMLElement;
  for (const sheet of root.querySelectorAll("style")) {
    sheet.textContent = withoutViewportHeights(sheet.textContent);
  }
  for (const element of root.querySelectorAll("[style]")) {
    element.setAttribute("style", withoutViewportHeights(element.getAttribute("style") ?? ""));
  }
  keepOwnLimits(root);
  keepColumnsReadable(root);
  const head = root.querySelector(":scope > head") ?? root.ownerDocument.createElement("head");
  head.insertAdjacentHTML("afterbegin", HEAD_BLOCK);
  root.prepend(head);
  return `<!doctype html>${root.outerHTML}`;
}
