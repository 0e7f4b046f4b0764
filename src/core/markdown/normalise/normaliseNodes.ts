/*
 * Rebuilds nodes as fresh copies and leaves the source nodes as they were. Children are rebuilt
 * before the element that will hold them, and formatting found in inline styles is turned into
 * elements in between. A node yields an array because it can become nothing, one node or several,
 * and the lists are joined without gaps. Chips, task lines, images and links have builders of
 * their own, while an element outside the known set gives way to its content.
 */
import { safeNoteUrl } from "../addresses";
import { attachNoteImage } from "../attachNoteImage";
import { isAcceptedColor } from "../colors";
import { inertDocument } from "../inertDocument";
import {
  attachmentName,
  CHIP,
  createChip,
  createTaskLine,
  HANDLE,
  isElement,
  TASK,
  taskContent,
  taskIsDone,
} from "../note-elements";

/**
 * These vanish together with their content, unlike unknown elements, whose content stays.
 */
const DROPPED = new Set(
  "script style meta link iframe object embed form button input textarea select".split(" "),
);

const KEPT = "p div h1 h2 h3 h4 blockquote pre code ul ol li strong em s span table thead tbody tr th td";
const RESULTS = new Map([
  ...KEPT.split(" ").map((tag) => [tag, tag] as const),
  ["h5", "h4"],
  ["h6", "h4"],
  ["b", "strong"],
  ["i", "em"],
  ["strike", "s"],
  ["del", "s"],
]);

/**
 * White space must follow the marker: "1.2. Scope" becomes "Scope", while "3.5 kg" keeps its
 * number.
 */
const LIST_MARKER = /^\s*(?:(?:\d+\.){1,8}|[•·-])\s+/;

export interface NormalisingOptions {
  /** Foreign lists often carry their markers as text; in a user's own list such text was typed on purpose. */
  keepListMarkers?: boolean;
}

/**
 * Gives undefined for a missing value, "-2", "1.5" and also "0", so callers need just one test.
 */
const positiveWholeNumber = (text: string | null) =>
  (/^\s*\d+\s*$/.test(text ?? "") && Number(text)) || undefined;

/**
 * A word such as "bolder" becomes NaN here and counts as not bold.
 */
const isBold = (weight: string) => weight === "bold" || Number(weight) >= 600;
/** Bold by their nature: pages say so in a style, which would put stars into every title. */
const BOLD = new Set("strong b th h1 h2 h3 h4 h5 h6".split(" "));
const isPlainWeight = (weight: string) => weight === "normal" || weight === "400";

/**
 * Empty content gets no wrapper, so a styled but empty element leaves no empty formatting behind.
 */
function wrap(tag: string, content: Node[]): Node[] {
  if (content.length === 0) return content;
  const wrapper = inertDocument().createElement(tag);
  wrapper.append(...content);
  return [wrapper];
}

/** Turns formatting that an element has by its inline style into elements. */
function wrapByStyle({ localName, style }: HTMLElement, content: Node[]): Node[] {
  // Each step wraps the result of the one before: a bold, struck span holds `s` around `strong`.
  // The tag checks keep an `i` in italic style from getting a second `em`.
  let result = content;
  if (!BOLD.has(localName) && isBold(style.fontWeight)) result = wrap("strong", result);
  if (!["em", "i"].includes(localName) && style.fontStyle === "italic") result = wrap("em", result);
  const isStruck = `${style.textDecoration} ${style.textDecorationLine}`.includes("line-through");
  if (!["s", "strike", "del"].includes(localName) && isStruck) result = wrap("s", result);
  return result;
}

/**
 * Changes the text in place, which is harmless because the content is already a copy. A marker
 * inside a nested element is not looked for.
 */
function dropListMarker(content: Node[]) {
  const text = content.find((node) => node instanceof Text && node.data.trim() !== "") as Text | undefined;
  if (text) text.data = text.data.replace(LIST_MARKER, "");
}

function normaliseImage(image: HTMLElement): Node[] {
  // The data attribute wins over `src`, which for an uploaded picture holds the address for
  // display and not the stored path.
  const address = safeNoteUrl(image.dataset.noteImageUrl ?? image.getAttribute("src") ?? "", true);
  if (!address) return [];
  const result = inertDocument().createElement("img");
  attachNoteImage(result, address);
  result.alt = image.getAttribute("alt") ?? "";
  result.className = "cloud-rich-image";
  return [result];
}

function normaliseChip(chip: HTMLElement): Node[] {
  // A missing or garbled id becomes NaN and fails the test below, as do "1.5" and "0"; the chip is
  // then dropped whole.
  const id = Number(chip.dataset.noteAttachmentId);
  if (!Number.isInteger(id) || id <= 0) return [];
  return [
    createChip(inertDocument(), {
      id,
      name: attachmentName(chip),
      mime: chip.dataset.noteAttachmentMime ?? "",
    }),
  ];
}

function copyAttributes(source: HTMLElement, result: HTMLElement) {
  if (result instanceof HTMLSpanElement) {
    for (const property of ["color", "background-color"]) {
      const value = source.style.getPropertyValue(property).trim();
      if (isAcceptedColor(value)) result.style.setProperty(property, value);
    }
  }
  const { language } = source.dataset;
  if (result instanceof HTMLPreElement && language) result.dataset.language = language;
  // Other tags find no entry here, so `number` is undefined and no numbering is copied.
  const number = { ol: "start", li: "value" }[result.localName];
  const value = number && positiveWholeNumber(source.getAttribute(number));
  if (value) result.setAttribute(number, String(value));
}

function normaliseLink(link: HTMLElement, content: Node[]): Node[] {
  const address = safeNoteUrl(link.getAttribute("href") ?? "");
  // With a refused address the label stays as plain content.
  if (!address) return content;
  const result = inertDocument().createElement("a");
  result.setAttribute("href", address);
  result.append(...content);
  return [result];
}

function normaliseNode(node: Node, options: NormalisingOptions): Node[] {
  if (node instanceof Text) return [inertDocument().createTextNode(node.data)];
  // Comments and other nodes that are neither text nor elements end here too.
  if (!isElement(node) || DROPPED.has(node.localName) || node.matches(HANDLE)) return [];
  // Chips and tasks must be caught before the general path, which would copy them as a bare `span`
  // or `div` without their data attributes.
  if (node.matches(CHIP)) return normaliseChip(node);
  if (node.matches(TASK)) {
    const content = normaliseNodes(taskContent(node), options);
    return [createTaskLine(inertDocument(), content as (Node | string)[], taskIsDone(node))];
  }

  const { localName } = node;
  if (localName === "br" || localName === "hr") return [inertDocument().createElement(localName)];
  if (localName === "img") return normaliseImage(node);

  // Formats go inside the element, so they outlast it when its tag is not kept: a `font` of weight
  // 700 leaves just a `strong`.
  const content = wrapByStyle(node, normaliseNodes(node.childNodes, options));
  if (localName === "li" && !options.keepListMarkers) dropListMarker(content);
  if (localName === "a") return normaliseLink(node, content);

  // Some editors wrap a whole copied document in a bold element of normal weight.
  const tag =
    ["b", "strong"].includes(localName) && isPlainWeight(node.style.fontWeight)
      ? undefined
      : RESULTS.get(localName);
  if (!tag) return content;
  const result = inertDocument().createElement(tag);
  copyAttributes(node, result);
  result.append(...content);
  return [result];
}

/**
 * Copies nodes into the few elements and attributes that a stored note may hold. The copies stand in a document
 * that requests nothing, so this can run on every key press.
 */
export const normaliseNodes = (nodes: Iterable<Node>, options: NormalisingOptions = {}): Node[] =>
  [...nodes].flatMap((node) => normaliseNode(node, options));
