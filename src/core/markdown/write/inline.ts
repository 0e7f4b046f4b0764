import { safeNoteUrl, uploadPathOf } from "../addresses";
import { attachmentName, CHIP, isElement, isHandle } from "../noteElements";

export interface WritingOptions {
  /** Leaves out what the reader of the note does not see: addresses and the names of images. */
  visibleOnly?: boolean;
}

const MARKS: Record<string, string> = {
  strong: "**",
  b: "**",
  em: "*",
  i: "*",
  s: "~~",
  strike: "~~",
  del: "~~",
  code: "`",
};

const BLOCKS = new Set(
  "p div h1 h2 h3 h4 h5 h6 blockquote pre hr ul ol li table thead tbody tr section article".split(" "),
);

/** Markup ends with its line, so text that runs over several lines is marked on each of them. */
const onEachLine = (content: string, mark: (line: string) => string) =>
  content.includes("\n")
    ? content
        .split("\n")
        .map((line) => line && mark(line))
        .join("\n")
    : mark(content);

/** A label ends at its first "]" and cannot hold a line break. */
const label = (text: string) => text.replace(/[\]\r\n]/g, " ");

/** An address ends at its first ")". */
const target = (url: string) => url.replaceAll(")", "%29");

function writeImage(image: HTMLElement, { visibleOnly }: WritingOptions): string {
  const address = image.dataset.noteImageUrl ?? image.getAttribute("src") ?? "";
  const stored = uploadPathOf(address) ?? safeNoteUrl(address, true);
  return stored && !visibleOnly ? `![${label(image.getAttribute("alt") ?? "")}](${target(stored)})` : "";
}

function writeLink(link: HTMLElement, options: WritingOptions): string {
  const content = writeContent(link.childNodes, options);
  const address = safeNoteUrl(link.getAttribute("href") ?? "");
  if (!address || options.visibleOnly) return content;
  return onEachLine(content, (line) => `[${label(line)}](${target(address)})`);
}

function writeNode(node: Node, options: WritingOptions): string {
  if (node instanceof Text) return node.data.replaceAll("\u200b", "");
  if (!isElement(node) || isHandle(node)) return "";
  if (node.matches(CHIP)) {
    const name = label(attachmentName(node));
    return options.visibleOnly ? `📎 ${name}` : `[📎 ${name}](attachment:${node.dataset.noteAttachmentId})`;
  }

  const { localName } = node;
  if (localName === "br") return "\n";
  if (localName === "img") return writeImage(node, options);
  if (localName === "a") return writeLink(node, options);
  const content = writeContent(node.childNodes, options);
  const mark = MARKS[localName];
  return mark ? onEachLine(content, (line) => mark + line + mark) : content;
}

/** The text of a line's nodes. Blocks among them, as pasted quotes and cells hold them, begin a line of their own. */
export function writeContent(nodes: Iterable<Node>, options: WritingOptions = {}): string {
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
