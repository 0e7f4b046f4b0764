import { Readability } from "@mozilla/readability";
import { parseHTML } from "linkedom";
import { markdownOf } from "../../core/markdownOf";
import type { Reader } from "./reading";
import { removeNavigation } from "./removeNavigation";

const UNSPOKEN = "script, style, noscript";
const NAVIGATION = "nav, footer, form, [role=navigation], [role=banner], [role=contentinfo], [role=search]";
const BOXES = "div, section, aside, ul, ol, dl, table";
/** What boxes beside an article are called. */
const BESIDE =
  /\b(?:nav|menu|breadcrumb|pag(?:er|inat)|side-?bar|foot(?:er)?\b|comment|repl(?:y|ies)|relat|recommend|popular|promo|widget|social|shar(?:e|ing)|ads?\b)/i;
const BLOCK =
  /^(?:address|article|aside|blockquote|body|caption|center|d[dlt]|details|div|fieldset|fig(?:caption|ure)|footer|form|h[1-6]|header|li|main|[ou]l|p|pre|section|summary|t[dhr]|table|tbody)$/i;
const HEADING = /^h[1-6]$/i;
const LINE_END = new RegExp(`^[bh]r$|${BLOCK.source}`, "i");
const LONGEST_QUESTION = 200;
const FEWEST_QUESTIONS = 3;

function documentOf(html: string) {
  const content = html.replace(/<!doctype[^<>]*>|<\/?html\b[^<>]*>/gi, "");
  // Unlike a browser, the parser does not supply a head or a body that the page leaves out.
  const start = content.search(/<body[\s>]/i);
  const head = content.slice(0, Math.max(0, start)).replace(/<\/?head\b[^<>]*>/gi, "");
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

const signsIn = ({ textContent }: Node) => textContent?.replace(/\s+/g, "").length ?? 0;
const signsInAll = (elements: Iterable<Element>) =>
  [...elements].reduce((sum, element) => sum + signsIn(element), 0);

function isAlone(element: Element) {
  for (const side of ["previousSibling", "nextSibling"] as const)
    for (let other = element[side]; other; other = other[side])
      if (/\S/.test(other.textContent ?? "")) return false;
  return true;
}

const HEADINGS = "h1, h2, h3, h4, h5, h6";

/** Manuals put a sign behind a heading or a term that links to this very place. */
function removeAnchorSigns(document: Document) {
  for (const link of document.querySelectorAll("a")) {
    const text = link.textContent?.trim() ?? "";
    if (text === "¶" || (/^[#§]$/.test(text) && link.closest(HEADINGS))) link.remove();
  }
}

/** A heading that stands alone in a box would be taken for a part of the page's frame. */
function freeHeadings(document: Document) {
  for (const heading of document.querySelectorAll(HEADINGS)) {
    let box: Element = heading;
    while (box.parentElement && box.parentElement !== document.body && isAlone(box)) box = box.parentElement;
    if (box !== heading) box.replaceWith(heading);
  }
}

/** Whether no more words stand on its line on this side. */
function isLineEnd(element: Element, side: "previousSibling" | "nextSibling") {
  for (let box: Element | null = element; box && !BLOCK.test(box.tagName); box = box.parentElement)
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

/** What stands in a block itself, not in the blocks within it. */
interface Text {
  block: Element;
  signs: number;
  linked: number;
  /** In links that name more than a file beside this one or a place in the page. */
  leadingAway: number;
}

/** The texts of a part by their blocks: on many pages a paragraph is no "p" but a box, or a line in one. */
function textsOf(part: Element): Text[] {
  const texts: Text[] = [];
  const begin = (block: Element) => {
    const text = { block, signs: 0, linked: 0, leadingAway: 0 };
    texts.push(text);
    return text;
  };
  function walk(element: Element, text: Text, link: string | null) {
    for (const node of element.childNodes) {
      if (node.nodeType === node.TEXT_NODE) {
        const signs = signsIn(node);
        text.signs += signs;
        if (link !== null) text.linked += signs;
        if (link !== null && /^(?:https?:|\/)/i.test(link)) text.leadingAway += signs;
      } else if (node.nodeType === node.ELEMENT_NODE) {
        const child = node as Element;
        walk(child, BLOCK.test(child.tagName) ? begin(child) : text, child.getAttribute("href") ?? link);
      }
    }
  }
  walk(part, begin(part), null);
  return texts;
}

const amountOf = (texts: Text[]) => texts.reduce((sum, { signs }) => sum + signs, 0);
const isMostlyLinks = ({ signs, linked }: Text) => linked * 3 >= signs;
/** A paragraph to be read: neither single words nor links. */
const isProse = (text: Text) => text.signs >= 40 && !isMostlyLinks(text);

/** Whether there are lists of links to other articles. Those of a manual lead to its own chapters. */
function hasTeasers(part: Element) {
  const texts = textsOf(part);
  const lists = texts.filter(isMostlyLinks);
  const away = lists.reduce((sum, { leadingAway }) => sum + leadingAway, 0);
  const linked = lists.reduce((sum, list) => sum + list.linked, 0);
  return away * 2 > linked && away > amountOf(texts) * 0.04;
}

/**
 * Whether a page is a part of a manual or stands alone, so that all its text belongs together. The pages of a manual
 * name each other by their files, those of a news site by their whole paths.
 */
function isWhole(body: Element) {
  const links = [...body.querySelectorAll("a[href]")].map((link) => link.getAttribute("href") ?? "");
  const files = links.filter((link) => /^\w[^:]*$/.test(link)).length;
  const paths = links.filter((link) => link.startsWith("/")).length;
  return (files > paths && files * 20 > links.length) || !hasTeasers(body);
}

const nameOf = ({ className, id }: Element) => `${className} ${id}`;

function isBetweenText(box: Element) {
  const hasText = (side: "previousElementSibling" | "nextElementSibling") => {
    for (let other = box[side]; other; other = other[side]) {
      const signs = signsIn(other);
      if (signs >= 40 && !BESIDE.test(nameOf(other)) && signsInAll(other.querySelectorAll("a")) * 3 < signs)
        return true;
    }
    return false;
  };
  return hasText("previousElementSibling") && hasText("nextElementSibling");
}

/**
 * Manuals also call the notes between their paragraphs "sidebar", and a chapter on menus "menus". What stands within
 * the text once does so everywhere, and loses the name that would have it dropped.
 */
function freeInsets(document: Document, body: Element) {
  const named = (root: Element) =>
    [...root.querySelectorAll(BOXES)].filter((box) => BESIDE.test(nameOf(box)));
  const names = new Set(named(body).filter(isBetweenText).map(nameOf));
  for (const root of [body, document.body])
    for (const box of named(root))
      if (names.has(nameOf(box))) for (const attribute of ["class", "id"]) box.removeAttribute(attribute);
}

function* boxesAround(element: Element) {
  for (let box: Element | null = element; box; box = box.parentElement) yield box;
}

/** The texts of a page but for what is called like something beside them. */
function mainTextsOf(body: Element) {
  // A name may also belong to the frame of the whole page.
  const most = signsIn(body) * 0.9;
  const beside = new Set(
    [...body.querySelectorAll(BOXES)].filter((box) => BESIDE.test(nameOf(box)) && signsIn(box) < most),
  );
  return textsOf(body).filter(({ block }) => ![...boxesAround(block)].some((box) => beside.has(box)));
}

/** The smallest part of a page around nearly all of these texts. */
function placeOf(texts: Text[], body: Element) {
  const held = new Map<Element, number>();
  for (const { block, signs } of texts)
    for (const box of boxesAround(block)) held.set(box, (held.get(box) ?? 0) + signs);
  const most = amountOf(texts) * 0.95;
  let place = body;
  for (let inner: Element | undefined = body; inner; ) {
    place = inner;
    inner = [...place.children].find((box) => (held.get(box) ?? 0) > most);
  }
  return place;
}

/** The part of a manual's page that holds its text, with each heading and paragraph. */
function placeOfWhole(texts: Text[], body: Element) {
  let place = placeOf(texts, body);
  for (const text of texts)
    if (isProse(text) || HEADING.test(text.block.tagName))
      while (place !== body && !place.contains(text.block)) place = place.parentElement ?? body;
  return place;
}

/** The article that the library has found, or the place of the page's prose where that is better. */
function articleOf(found: Element | undefined | null, texts: Text[], body: Element) {
  const prose = texts.filter(isProse);
  const place = placeOf(prose, body);
  if (!found) return place;
  const share = signsIn(found) / signsIn(place);
  if (share > 1) return hasTeasers(found) && !hasTeasers(place) ? place : found;
  const part = amountOf(textsOf(found).filter(isProse)) / (amountOf(prose) || 1);
  // The library also drops single sections, or takes the summary for the whole. But where it has found most of the
  // prose in a much longer place, or lists of other articles are there too, the rest does not belong to the article.
  return (hasTeasers(place) && part > 0.25) || (share < 0.8 && part > 0.6) ? found : place;
}

/** What a table holds that only places things on the page. */
const LAID_OUT = `table, ${HEADINGS}, p + p`;

/** A table whose rows are the text is needed with them. */
function withWholeTable(place: Element) {
  const table = /^(?:table|t(?:head|body|foot|r))$/i.test(place.tagName) ? place.closest("table") : null;
  return (table && !table.querySelector(LAID_OUT) && table.parentElement) || place;
}

/** The article of a web page, without what stands around it. The page comes in UTF-8. */
export const readArticle: Reader = (bytes) => {
  const document = documentOf(bytes.toString());
  const title = document.querySelector("title")?.textContent ?? "";
  // Some pages hide their article until a script shows it.
  for (const element of document.querySelectorAll("[style]")) element.removeAttribute("style");
  removeAnchorSigns(document);
  freeHeadings(document);
  const body = document.body.cloneNode(true) as Element;
  for (const element of body.querySelectorAll(UNSPOKEN)) element.remove();
  // A form may also be the frame of the whole page.
  const most = signsIn(body) / 2;
  for (const element of body.querySelectorAll(NAVIGATION)) if (signsIn(element) < most) element.remove();
  freeInsets(document, body);

  const article = new Readability(document, {
    // Below that the library tries again and takes the comments, too. In Chinese a short report has no more.
    charThreshold: 200,
    serializer: (node) => node as Element,
  }).parse();
  const texts = mainTextsOf(body);
  const place = isWhole(body) ? placeOfWhole(texts, body) : articleOf(article?.content, texts, body);
  const text = withWholeTable(place);
  removeNavigation(text);
  headQuestions(text);
  return { title: (article?.title || title).trim(), text: markdownOf(text) };
};
