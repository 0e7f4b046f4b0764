import { parseHTML } from "linkedom";
import mammoth from "mammoth";
import { markdownOf } from "../../core/markdownOf";
import { contentsEntry } from "./contentsEntry";
import { spellOut } from "./docx/spellOut";
import { type Reader, Unreadable } from "./reading";
import { removeNavigation } from "./removeNavigation";

/** An encrypted document comes in the container of the old format. */
const OLD_CONTAINER = "d0cf11e0";

const CODE = "code";
const CONTENTS = "contents";
/** By its name, which a style has in every language, while its id differs. */
const STYLES = [
  "p[style-name='Title'] => h1:fresh",
  `p[style-name='${CODE}'] => pre:separator('\\n')`,
  `p[style-name='${CONTENTS}'] => ul > li:fresh`,
  // Without a line of its own, the next page would go on within the last word.
  "br[type='page'] => br",
  "br[type='column'] => br",
];

/** What the library makes of a document before it writes that. */
interface Part {
  type: string;
  value?: string;
  font?: string | null;
  styleName?: string | null;
  /** Of a paragraph in the outline: its level, from 0 on. */
  alignment?: string | null;
  numbering?: object | null;
  children?: Part[];
}

const textOf = (part: Part): string =>
  part.type === "tab" ? "\t" : (part.value ?? (part.children ?? []).map(textOf).join(""));
const runsOf = (part: Part): Part[] => (part.type === "run" ? [part] : (part.children ?? []).flatMap(runsOf));

function isCode(paragraph: Part) {
  if (/code|preformatted|代码/i.test(paragraph.styleName ?? "")) return true;
  const runs = runsOf(paragraph).filter((run) => textOf(run).trim());
  return runs.length > 0 && runs.every(({ font }) => /consolas|courier|mono|menlo/i.test(font ?? ""));
}

const LONGEST_HEADING = 100;

/** Templates have names of their own for headings, and contracts give whole clauses a level of the outline, too. */
function isHeading(part: Part) {
  const isNamed = /^(?:title|heading(?: \d)?|code|contents)$/i.test(part.styleName ?? "");
  if (!/^[0-5]$/.test(part.alignment ?? "") || isNamed || part.numbering) return false;
  const text = textOf(part).trim();
  return text.length <= LONGEST_HEADING && !/[。；，.,;]$/.test(text);
}

/** Code and tables of contents are known by many names, or only by their type. */
function classify(part: Part): Part {
  if (part.type === "paragraph" && /^toc \d/i.test(part.styleName ?? "")) {
    const value = contentsEntry(textOf(part), true) ?? textOf(part);
    return { ...part, styleName: CONTENTS, children: [{ type: "run", children: [{ type: "text", value }] }] };
  }
  if (part.type === "paragraph") return isCode(part) ? { ...part, styleName: CODE } : part;
  const children = part.children?.map(classify);
  // An empty line between two others.
  for (const [index, child] of (children ?? []).entries())
    if (child.type === "paragraph" && children?.[index - 1]?.styleName === CODE && !textOf(child).trim())
      children[index] = { ...child, styleName: CODE };
    // A cell has no room for one.
    else if (children && part.type === "document" && isHeading(child))
      children[index] = { ...child, styleName: `heading ${Number(child.alignment) + 1}` };
  return { ...part, ...(children && { children }) };
}

export const readDocx: Reader = async (buffer) => {
  if (buffer.toString("hex", 0, 4) === OLD_CONTAINER) {
    throw new Unreadable("文档设有密码，或是旧版 .doc 格式，请另存为不带密码的 .docx");
  }
  const convertImage = mammoth.images.imgElement(async () => ({ src: "" }));
  const { value } = await mammoth.convertToHtml(
    { buffer: await spellOut(buffer) },
    { convertImage, styleMap: STYLES, ignoreEmptyParagraphs: false, transformDocument: classify },
  );
  const { body } = parseHTML(`<html><body>${value}</body></html>`).document;
  // The way back from a footnote is an arrow.
  for (const arrow of body.querySelectorAll("a[href*='note-ref-']")) arrow.remove();
  for (const box of body.querySelectorAll("input")) box.replaceWith(box.hasAttribute("checked") ? "☑" : "☐");
  // Bullets that are indented below a numbered step stand in lists without any text of their own.
  for (const list of body.querySelectorAll("ul > li > ul"))
    if (list.parentElement?.childNodes.length === 1) list.parentElement.replaceWith(...list.childNodes);
  // A document may have been made from a web page.
  removeNavigation(body);
  return { text: markdownOf(body) };
};
