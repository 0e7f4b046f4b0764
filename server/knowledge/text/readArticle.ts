import { Readability } from "@mozilla/readability";
import { isRecord, isText, parseJson } from "common/json";
import { parseHTML } from "linkedom";
import { markdownOf } from "../../core/markdownOf";
import { findArticle, leadOf, namedArticle, removeBeside } from "./findArticle";
import { HEADINGS, headQuestions } from "./headQuestions";
import { type Reader, SHORTEST_ARTICLE } from "./reading";
import { removeNavigation } from "./removeNavigation";
import { scriptedArticle } from "./scriptedArticle";
import { spellFormulas } from "./spellFormulas";

const BESIDE_THIS_FILE = /^(?!\w+:|\/)(?:(?:\.\.\/)*[^/?#]+\.x?html?$|[^?#]+\.x?html?#)/i;
const ELSEWHERE = /^(?:https?:|\/)/i;
/** What stands around the text of a manual. Its chapters may be on menus and comments, and have such names. */
const ROLES_IN_MANUALS =
  "nav, footer, form, button, select, dialog, [role=navigation], [role=banner], [role=contentinfo], [role=search]";
const NAMES_IN_MANUALS = /(?<![a-z\d])(?:\w*nav|nav(?:header|footer|bar)|footer)(?![a-z\d])/g;
/** Beside code, and no part of it. */
const LINE_NUMBERS =
  ".gutter, [class*=lineno], [class*=line-no], [class*=linenum], [class*=line-num], .ln, .lnt, .pre-numbering";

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
    if (text === "¶" || (/^[#§\u200b]$/.test(text) && link.closest(HEADINGS))) link.remove();
  }
}

/** What a page tells search engines of its article. Some pages show their text with a script alone. */
function describedText(document: Document) {
  const scripts = [...document.querySelectorAll("script[type='application/ld+json']")];
  const data = scripts.map((script) => parseJson(script.textContent));
  const things = data.flatMap((each) => [each, isRecord(each) && each["@graph"]]).flat();
  const text = things.map((thing) => isRecord(thing) && thing.articleBody).find(isText) ?? "";
  return markdownOf(documentOf(text.replaceAll("\n", "<br>")).body);
}

/** Whether a page belongs to a manual, whose pages name each other by their files, or leads nowhere else at all. */
function isWhole({ body, head }: Document) {
  if (head.querySelector("base[href]")) return false;
  const places = [...body.querySelectorAll("a[href]:not([href^='#'])")].map(
    (link) => link.getAttribute("href") ?? "",
  );
  const numberOf = (kind: RegExp) => places.filter((place) => kind.test(place)).length;
  return places.length === 0 || numberOf(BESIDE_THIS_FILE) > numberOf(ELSEWHERE);
}

function wholeText(document: Document) {
  const { body } = document;
  const named = namedArticle(body);
  const article = (named ?? body).cloneNode(true) as Element;
  removeBeside(article, article, ROLES_IN_MANUALS, NAMES_IN_MANUALS);
  if (named) article.prepend(...leadOf(body, named));
  return { title: new Readability(document).parse()?.title, article };
}

/** The article as a page shows it. */
function readShown(document: Document) {
  const { body } = document;
  // Some pages show their article with a script, and have it here for readers without.
  for (const element of body.querySelectorAll("noscript"))
    if (element.querySelector("p")) element.replaceWith(...element.childNodes);
  for (const element of body.querySelectorAll("script, style, noscript, template, svg, iframe"))
    element.remove();
  // Some pages hide their article until a script shows it.
  for (const element of body.querySelectorAll("[style]")) element.removeAttribute("style");
  removeAnchorSigns(body);
  spellFormulas(body);
  for (const element of body.querySelectorAll(LINE_NUMBERS))
    if (/^[\d\s]+$/.test(element.textContent ?? "")) element.remove();
  const { title, article } = isWhole(document) ? wholeText(document) : findArticle(document);
  removeNavigation(article);
  headQuestions(article);
  return { title, article, text: markdownOf(article) };
}

const withoutTags = (html: string) => html.replace(/<[^<>]*>/g, "");

/** The article of a page's data where it is certain that the page shows only its beginning, or next to nothing. */
function wholeOf(shown: string, { html, isTitled, texts }: ReturnType<typeof scriptedArticle>) {
  const isNothing = shown.length < SHORTEST_ARTICLE;
  const least = Math.max(SHORTEST_ARTICLE, shown.length * 1.5);
  // Reading takes its time, and most pages show all that their data has.
  if (withoutTags(html).length < least || (isNothing && !isTitled)) return shown;
  const { text } = readShown(documentOf(html));
  if (text.length < least) return shown;
  const lines = shown.split("\n");
  const common = lines.filter((line) => text.includes(line)).join("");
  if (common.length * 2 >= shown.length) return text;
  // A short note stands in the data, too, beside its translation or the terms of use. A notice does not.
  const [longest = ""] = lines.sort((one, other) => other.length - one.length);
  return isNothing && !texts.some((each) => withoutTags(each).includes(longest)) ? text : shown;
}

/** The article of a web page, without what stands around it. The page comes in UTF-8. */
export const readArticle: Reader = (bytes) => {
  const document = documentOf(bytes.toString());
  const name = document.querySelector("title")?.textContent ?? "";
  const described = describedText(document);
  const scripted = scriptedArticle(document, name.trim());
  const { title, article, text } = readShown(document);
  // Without its script, a page may show little but links to others.
  const links = [...article.querySelectorAll("a")].map((link) => link.textContent).join("");
  const isDescribed = described.length > Math.max(text.length, 2 * (text.length - links.length));
  return { title: (title || name).trim(), text: wholeOf(isDescribed ? described : text, scripted) };
};
