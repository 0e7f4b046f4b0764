import { Readability } from "@mozilla/readability";
import { parseHTML } from "linkedom";
import { markdownOf } from "../../core/markdownOf";
import { BLOCK, findArticle, removeBeside } from "./findArticle";
import type { Reader } from "./reading";
import { removeNavigation } from "./removeNavigation";

const BESIDE_THIS_FILE = /^(?!\w+:|\/)(?:(?:\.\.\/)*[^/?#]+\.x?html?$|[^?#]+\.x?html?#)/i;
const ELSEWHERE = /^(?:https?:|\/)/i;
/** What stands around the text of a manual. Its chapters may be on menus and comments, and have such names. */
const ROLES_IN_MANUALS =
  "nav, footer, form, button, select, dialog, [role=navigation], [role=banner], [role=contentinfo], [role=search]";
const NAMES_IN_MANUALS = /(?<![a-z\d])(?:\w*nav|nav(?:header|footer|bar)|footer)(?![a-z\d])/g;
const HEADINGS = "h1, h2, h3, h4, h5, h6";
const LINE_END = new RegExp(`^[bh]r$|${BLOCK.source}`, "i");
const LONGEST_QUESTION = 200;
const FEWEST_QUESTIONS = 3;

function documentOf(html: string) {
  // What an open comment hides ends at the next comment, and with it may go the body's beginning.
  const content = html
    .replace(/<!--[\s\S]*?(?:-->|$)/g, "")
    .replace(/<!doctype[^<>]*>|<\/?(?:html|head)\b[^<>]*>/gi, "");
  // Unlike a browser, the parser does not supply a head or a body that the page leaves out.
  const start = content.search(/<body[\s>]/i);
  const head = content.slice(0, Math.max(0, start));
  const body = start < 0 ? `<body>${content}</body>` : content.slice(start);
  const { document } = parseHTML(`<html><head>${head}</head>${body}</html>`);
  // Nor does it read names of attributes in capitals, as older pages have them.
  for (const element of document.querySelectorAll("*"))
    for (const { name, value } of [...element.attributes])
      if (/[A-Z]/.test(name)) {
        element.removeAttribute(name);
        element.setAttribute(name.toLowerCase(), value);
      }
  return document;
}

/** Manuals put a sign behind a heading or a term that links to this very place. */
function removeAnchorSigns(body: Element) {
  for (const link of body.querySelectorAll("a")) {
    const text = link.textContent?.trim() ?? "";
    if (text === "¶" || (/^[#§]$/.test(text) && link.closest(HEADINGS))) link.remove();
  }
}

/** Whether no more words stand on its line on this side. */
function isLineEnd(element: Element, side: "previousSibling" | "nextSibling") {
  for (let box: Element | null = element; box && !BLOCK.test(box.localName); box = box.parentElement)
    for (let other = box[side]; other; other = other[side]) {
      if (LINE_END.test(other.nodeName)) return true;
      if (/\S/.test(other.textContent ?? "")) return false;
    }
  return true;
}

function isQuestion(bold: Element) {
  const words = bold.textContent?.trim() ?? "";
  if (words.length > LONGEST_QUESTION || !/[?？]$|^(?:Q|问)\s*[:：]/.test(words)) return false;
  // Links to the questions stand in the contents.
  if (bold.closest(`a[href], li, table, blockquote, ${HEADINGS}`) || bold.querySelector("a[href], b, strong"))
    return false;
  return isLineEnd(bold, "previousSibling") && isLineEnd(bold, "nextSibling");
}

/** Many pages of questions and answers have no headings, but questions in bold type on lines of their own. */
function headQuestions(text: Element) {
  const questions = [...text.querySelectorAll("b, strong")].filter(isQuestion);
  // Elsewhere it may be the title of a note or a picture, and what follows does not belong to it.
  if (questions.length < FEWEST_QUESTIONS || questions.length < text.querySelectorAll(HEADINGS).length)
    return;
  for (const question of questions) {
    const heading = text.ownerDocument.createElement("h4");
    heading.append(...question.childNodes);
    question.replaceWith(heading);
  }
}

/** Whether a page belongs to a manual, whose pages name each other by their files, or leads nowhere else at all. */
function isWhole(body: Element) {
  const places = [...body.querySelectorAll("a[href]:not([href^='#'])")].map(
    (link) => link.getAttribute("href") ?? "",
  );
  const numberOf = (kind: RegExp) => places.filter((place) => kind.test(place)).length;
  return places.length === 0 || numberOf(BESIDE_THIS_FILE) > numberOf(ELSEWHERE);
}

function wholeText(document: Document) {
  const article = document.body.cloneNode(true) as Element;
  removeBeside(article, ROLES_IN_MANUALS, NAMES_IN_MANUALS);
  return { title: new Readability(document).parse()?.title, article };
}

/** The article of a web page, without what stands around it. The page comes in UTF-8. */
export const readArticle: Reader = (bytes) => {
  const document = documentOf(bytes.toString());
  const name = document.querySelector("title")?.textContent ?? "";
  const { body } = document;
  for (const element of body.querySelectorAll("script, style, noscript, template, svg, iframe"))
    element.remove();
  // Some pages hide their article until a script shows it.
  for (const element of body.querySelectorAll("[style]")) element.removeAttribute("style");
  removeAnchorSigns(body);
  const { title, article } = isWhole(body) ? wholeText(document) : findArticle(document);
  removeNavigation(article);
  headQuestions(article);
  return { title: (title || name).trim(), text: markdownOf(article) };
};
