import { onOneLine } from "common/text";
import { CARET_HOLD, CHIP, isElement, isHandle, TASK, taskContent, taskIsDone } from "../note-elements";
import { keepParagraph } from "../read/markdownToHtml";
import { type WritingOptions, withoutBreaks, writeContent } from "./inline";
import { writeList } from "./list";
import { writeTable } from "./table";

const INLINE = new Set("br strong b em i s strike del code a img".split(" "));
const BLOCKS = new Set("div p h1 h2 h3 h4 blockquote pre hr ul ol table".split(" "));

/** The text of a code block, in which every break is a line end. */
export function codeText(node: Node): string {
  if (node instanceof Text) return node.data.replaceAll(CARET_HOLD, "");
  if (!isElement(node) || isHandle(node)) return "";
  return node.localName === "br" ? "\n" : [...node.childNodes].map(codeText).join("");
}

function writeCode(code: HTMLElement): string {
  // A break at the very end only makes room for the caret.
  const text = isElement(code.lastChild) ? codeText(code).replace(/\n$/, "") : codeText(code);
  const longestRun = Math.max(0, ...(text.match(/`+/g) ?? []).map((run) => run.length));
  const fence = "`".repeat(Math.max(3, longestRun + 1));
  return `${fence}${onOneLine(code.dataset.language ?? "")}\n${text}\n${fence}`;
}

/** Headings and quotes end with their line, so each line gets the mark. A bare mark would read back as text. */
function writeLines(content: string, mark: string, { asItStands }: WritingOptions): string[] {
  // A break alone only makes room for the caret.
  const lines = content === "\n" ? [""] : content.split("\n");
  const written = lines.filter((line) => asItStands || line.trim()).map((line) => `${mark} ${line}`);
  return written.length ? [written.join("\n")] : [];
}

/** The blocks inside a paragraph or another container, and the text between them. */
function writeContainer(container: HTMLElement, options: WritingOptions): string[] {
  const blocks: string[] = [];
  let run: Node[] = [];
  const endRun = () => {
    const text = writeContent(run, options);
    if (text) blocks.push(options.visibleOnly ? text : text.split("\n").map(keepParagraph).join("\n"));
    run = [];
  };
  for (const child of container.childNodes) {
    if (isElement(child) && BLOCKS.has(child.localName)) {
      endRun();
      blocks.push(...writeBlock(child, options));
    } else {
      run.push(child);
    }
  }
  endRun();
  return blocks;
}

export function writeBlock(node: Node, options: WritingOptions): string[] {
  if (node instanceof Text) return node.data ? [node.data] : [];
  if (!isElement(node) || isHandle(node)) return [];

  const { localName } = node;
  const content = () => writeContent(node.childNodes, options);
  if (node.matches(TASK)) {
    const text = withoutBreaks(writeContent(taskContent(node), options));
    return writeLines(text, `- [${taskIsDone(node) ? "x" : " "}]`, options);
  }
  if (/^h[1-4]$/.test(localName))
    return writeLines(content().replace(/\n$/, ""), "#".repeat(Number(localName[1])), options);
  if (localName === "table") return [writeTable(node, options).join("\n")];
  if (localName === "blockquote") return writeLines(content(), ">", options);
  if (localName === "pre") return [writeCode(node)];
  if (localName === "hr") return ["---"];
  if (localName === "ul" || localName === "ol") return [writeList(node, options).join("\n")];
  if (INLINE.has(localName) || node.matches(CHIP)) return [writeContent([node], options)];
  return writeContainer(node, options);
}

/** Joins written blocks to a document. */
export const joinBlocks = (blocks: string[]) =>
  blocks
    .filter((block) => block.trim())
    .join("\n\n")
    .replace(/\n{3,}/g, "\n\n")
    .replace(/[ \t]+\n/g, "\n")
    .trimEnd();

/** Writes a note's Markdown from the elements that an editor or a paste holds. */
export const htmlToNoteMarkdown = (container: HTMLElement, options: WritingOptions = {}) =>
  joinBlocks([...container.childNodes].flatMap((node) => writeBlock(node, options)));
