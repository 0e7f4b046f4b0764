import { FORMATTABLE } from "common/typed-markup";
import { safeNoteUrl, uploadPathOf } from "../addresses";
import { hideBrackets, hideSigns, showSigns, withWideBrackets } from "../escapes";
import { attachmentName, CARET_HOLD, CHIP, isElement, isHandle } from "../note-elements";
import { readHidden, readInline } from "../read/inline";

export interface WritingOptions {
  /** Leaves out what the reader of the note does not see: addresses and the names of images. */
  visibleOnly?: boolean;
  /** Writes every line as it stands, also one without text, and blanks at its end. */
  asItStands?: boolean;
  /** The emphasis that the elements further out still have to be written with. */
  emphasis?: number;
}

/** Italic and bold as bits, which is also how many stars they are written with. */
const EMPHASIS: Record<string, number> = { em: 1, i: 1, strong: 2, b: 2 };
const EMPHASISED = Object.keys(EMPHASIS).join();
const STRUCK = "s, strike, del";

const BLOCKS = new Set(
  "p div h1 h2 h3 h4 h5 h6 blockquote pre hr ul ol li table thead tbody tr section article".split(" "),
);

/** Markup ends with its line, so it is written on each of them. Around nothing it would read back as text. */
const onEachLine = (content: string, mark: (line: string) => string) =>
  content
    .split("\n")
    .map((line) => (line.trim() ? mark(line) : line))
    .join("\n");

const marked = (content: string, mark: string) => onEachLine(content, (line) => mark + line + mark);

/** A single star before a blank would begin a list, and stars before a comma would hide something: "张**，李**". */
const emphasised = (content: string, emphasis: number) =>
  onEachLine(content, (line) => {
    const [words = line] = FORMATTABLE.exec(line) ?? [];
    const stars = "*".repeat(emphasis);
    return line.slice(0, -words.length) + stars + words + stars;
  });

/** The name of an image or a file. It ends at its first "]" and cannot hold a line break. */
const label = (name: string) => withWideBrackets(name).replace(/[\r\n]/g, " ");

/** An address ends at its first ")". */
const target = (url: string) => url.replaceAll(")", "%29");

function writeImage(image: HTMLElement, { visibleOnly }: WritingOptions): string {
  const address = image.dataset.noteImageUrl ?? image.getAttribute("src") ?? "";
  const stored = uploadPathOf(address) ?? safeNoteUrl(address, true);
  return stored && !visibleOnly ? `![${label(image.getAttribute("alt") ?? "")}](${target(stored)})` : "";
}

function writeLink(link: HTMLElement, options: WritingOptions): string {
  const content = writeNodes(link.childNodes, options);
  const address = safeNoteUrl(link.getAttribute("href") ?? "");
  // A label can hold nothing that has brackets of its own.
  if (!address || options.visibleOnly || link.querySelector(`img, ${CHIP}`)) return content;
  return onEachLine(content, (line) => `[${hideBrackets(line)}](${target(address)})`);
}

/** A node without the stars of its emphasis. */
function writeBare(node: Node, options: WritingOptions): string {
  if (node instanceof Text) {
    const text = node.data.replaceAll(CARET_HOLD, "");
    return node.parentElement?.closest("code") ? text : hideSigns(text);
  }
  if (!isElement(node) || isHandle(node)) return "";
  if (node.matches(CHIP)) {
    const name = attachmentName(node);
    return options.visibleOnly
      ? `📎 ${name}`
      : `[📎 ${label(name)}](attachment:${node.dataset.noteAttachmentId})`;
  }

  const { localName } = node;
  if (localName === "br") return "\n";
  if (localName === "img") return writeImage(node, options);
  if (localName === "a") return writeLink(node, options);
  const content = writeNodes(node.childNodes, options);
  if (node.parentElement?.closest("code")) return content;
  if (localName === "code") return marked(content, "`");
  return node.matches(STRUCK) && !node.parentElement?.closest(STRUCK) ? marked(content, "~~") : content;
}

/** Stars cannot stand inside stars, so emphasis around other emphasis is handed down to the pieces. */
function writeNode(node: Node, options: WritingOptions): string {
  const element = isElement(node) && !node.parentElement?.closest("code") ? node : undefined;
  const emphasis = (options.emphasis ?? 0) | (EMPHASIS[element?.localName ?? ""] ?? 0);
  if (element?.localName !== "code" && element?.querySelector(EMPHASISED)) {
    return writeBare(node, { ...options, emphasis });
  }
  return emphasised(writeBare(node, { ...options, emphasis: 0 }), emphasis);
}

/** The nodes of a line, with the signs of their text hidden. */
function writeNodes(nodes: Iterable<Node>, options: WritingOptions): string {
  let content = "";
  let afterBlock = false;
  for (const node of nodes) {
    const text = writeNode(node, options);
    if (!text) continue;
    const isBlock = isElement(node) && BLOCKS.has(node.localName);
    if ((isBlock || afterBlock) && content && !content.endsWith("\n")) content += "\n";
    content += text;
    afterBlock = isBlock;
  }
  return content;
}

/** A line with backslashes before the signs of its text, if one of them would be read as markup. */
function escapeLine(line: string): string {
  const bare = showSigns(line);
  if (bare === line) return line;
  const html = readHidden(line);
  return [bare, showSigns(line, "\\")].find((written) => readInline(written) === html) ?? bare;
}

/** The text of a line's nodes. Blocks among them, as pasted quotes and cells hold them, begin a line of their own. */
export function writeContent(nodes: Iterable<Node>, options: WritingOptions = {}): string {
  const content = writeNodes(nodes, options);
  return options.visibleOnly ? showSigns(content) : content.split("\n").map(escapeLine).join("\n");
}

/** The text of a block that ends with its line. A break at its end only makes room for the caret. */
export const withoutBreaks = (content: string) => content.replace(/\n$/, "").replace(/\n+/g, " ");
