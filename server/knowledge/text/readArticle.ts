import { Readability } from "@mozilla/readability";
import { parseHTML } from "linkedom";
import { markdownOf } from "../../core/markdownOf";
import type { Reader } from "./reading";

const NAVIGATION =
  "nav, footer, form, script, style, noscript, [role=navigation], [role=banner], [role=contentinfo], [role=search]";
const BOXES = "div, section, aside, ul, ol, dl, table";
/** What boxes beside an article are called. */
const BESIDE =
  /\b(?:nav|menu|breadcrumb|pag(?:er|inat)|side-?bar|footer|comment|repl(?:y|ies)|relat|recommend|popular|promo|widget|social|shar(?:e|ing)|ads?\b)/i;
const PARAGRAPHS = "p, li, pre, td, dd, blockquote";

function documentOf(html: string) {
  // Unlike a browser, the parser does not supply a body that the page leaves out.
  const whole = /<body[\s>]/i.test(html) ? html : `<body>${html.replace(/<\/?html\b[^<>]*>/gi, "")}</body>`;
  return parseHTML(/<html[\s>]/i.test(whole) ? whole : `<html>${whole}</html>`).document;
}

const signsIn = (element: Element) => element.textContent?.replace(/\s+/g, "").length ?? 0;
const signsInAll = (elements: Iterable<Element>) =>
  [...elements].reduce((sum, element) => sum + signsIn(element), 0);

function isAlone(element: Element) {
  for (const side of ["previousSibling", "nextSibling"] as const)
    for (let other = element[side]; other; other = other[side])
      if (/\S/.test(other.textContent ?? "")) return false;
  return true;
}

/** A heading that stands alone in a box would be taken for a part of the page's frame. */
function freeHeadings(document: Document) {
  for (const heading of document.querySelectorAll("h1, h2, h3, h4, h5, h6")) {
    for (const link of heading.querySelectorAll("a"))
      if (/^[¶#§]$/.test(link.textContent ?? "")) link.remove();
    let box: Element = heading;
    while (box.parentElement && box.parentElement !== document.body && isAlone(box)) box = box.parentElement;
    if (box !== heading) box.replaceWith(heading);
  }
}

/** The paragraphs to be read: neither single words nor links. */
const proseOf = (content: Element) =>
  [...content.querySelectorAll(PARAGRAPHS)].filter((paragraph) => {
    if (paragraph.querySelector(PARAGRAPHS)) return false;
    const signs = signsIn(paragraph);
    return signs >= 40 && signsInAll(paragraph.querySelectorAll("a")) * 3 < signs;
  });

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
  for (let box = element.parentElement; box; box = box.parentElement) yield box;
}

/** The smallest part of a page around nearly all of its prose, and how much that is. */
function placeOfProse(body: Element) {
  // A name may also belong to the frame of the whole page.
  const most = signsIn(body) * 0.9;
  const beside = new Set(
    [...body.querySelectorAll(BOXES)].filter(
      (box) => BESIDE.test(`${box.className} ${box.id}`) && signsIn(box) < most,
    ),
  );
  const held = new Map<Element, number>();
  for (const paragraph of proseOf(body)) {
    const boxes = [...boxesAround(paragraph)];
    if (boxes.some((box) => beside.has(box))) continue;
    for (const box of boxes) held.set(box, (held.get(box) ?? 0) + signsIn(paragraph));
  }
  const amount = held.get(body) ?? 0;
  const holding = [...held].filter(([, signs]) => signs > amount * 0.95).map(([box]) => box);
  let place = body;
  for (
    let inner: Element | undefined = body;
    inner;
    inner = holding.find((box) => box.parentElement === place)
  )
    place = inner;
  return { place, amount };
}

/** The article of a web page, without what stands around it. The page comes in UTF-8. */
export const readArticle: Reader = (bytes) => {
  const document = documentOf(bytes.toString());
  const title = document.querySelector("title")?.textContent ?? "";
  // Some pages hide their article until a script shows it.
  for (const element of document.querySelectorAll("[style]")) element.removeAttribute("style");
  freeHeadings(document);
  const body = document.body.cloneNode(true) as Element;
  for (const element of body.querySelectorAll(NAVIGATION)) element.remove();
  freeInsets(document, body);

  const article = new Readability(document, {
    // Below that the library tries again and takes the comments, too. In Chinese a short report has no more.
    charThreshold: 200,
    serializer: (node) => node as Element,
  }).parse();
  const found = article?.content;
  const { place, amount } = placeOfProse(body);
  const share = found ? signsIn(found) / signsIn(place) : 0;
  // The library drops whole sections of a manual, and then the place of its prose is the text. But where it has found
  // the prose in a much longer place, the rest does not belong to the article.
  const isArticle = found && (share > 1 || (share < 0.8 && signsInAll(proseOf(found)) > amount * 0.75));
  return { title: (article?.title || title).trim(), text: markdownOf(isArticle ? found : place) };
};
