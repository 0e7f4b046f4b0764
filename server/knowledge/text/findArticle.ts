import { Readability } from "@mozilla/readability";

export const BLOCK =
  /^(?:address|article|aside|blockquote|body|caption|center|d[dlt]|details|div|fieldset|fig(?:caption|ure)|footer|form|h[1-6]|header|li|main|[ou]l|p|pre|section|summary|t[dhr]|table|tbody)$/;
/** Shorter texts are labels and names. In Chinese a paragraph may have no more. */
const SHORTEST_PROSE = 25;
const SHORTEST_LEAD = 40;

/** What is no text by its role, such as a menu or a field. */
const BESIDE =
  "nav, footer, aside, form, button, select, dialog, figcaption, [role=navigation], [role=banner], [role=contentinfo], [role=search], [role=complementary], [role=dialog]";
/** What publishing systems call the boxes around an article, and what they write for ears alone. */
const CALLED_BESIDE =
  /(?<![a-z\d])(?:side-?bar|comments?|commentlist|kommentar\w*|related|widget|social\w*|shar(?:e|ing)\w*|follow\w*|wx|weixin|wechat|qr\w*|ads?|advert\w*|newsletter|subscri\w*|banner|meta|byline|author|caption|ratings?|print|copyright|disclaimer|\w*cookie\w*|\w*consent\w*|\w*gdpr\w*|sr-only|visually-hidden|screen-reader-text)(?![a-z\d])/g;
/** What they call its own box. */
const CALLED_ARTICLE =
  /(?<![a-z])(?:(?:article|entry|post|story|news|single|blog)[\s_-]{0,2}(?:body|content|text|txt)|(?<![^ ])entry(?![^ ])|markdown|markdown-(?:body|section)|md-content-inner|e-content|prose|vp-doc|theme-default-content|mw-parser-output|mw-content-text|rich[_-]media[_-]content|field-name-body)(?![a-z])/;
/** Beside code, and no part of it. */
const LINE_NUMBERS = /(?<![a-z])(?:gutter|lnt?|line-?(?:no|num)\w*|pre-numbering)(?![a-z])/;

/** What may be longer than the article. */
const NEVER_ARTICLE = "#comments, .comments, .comment-list, .commentlist";

interface Part {
  /** Signs, but for those in links. */
  text: number;
  linked: number;
  /** Of the text, what stands in paragraphs to be read, neither labels nor links. */
  prose: number;
  /** Of these, what stands in the part itself and in no block within it. */
  own: number;
}

/** Each block of a page, in its order: on many pages a paragraph is no "p" but a box, or a line in one. */
function partsOf(root: Element) {
  const parts = new Map<Element, Part>();
  function measure(block: Element) {
    const part: Part = { text: 0, linked: 0, prose: 0, own: 0 };
    parts.set(block, part);
    let text = 0;
    let linked = 0;
    function read(element: Element, isLinked: boolean) {
      for (const node of element.childNodes) {
        if (node.nodeType === node.TEXT_NODE) {
          const amount = node.textContent?.replace(/\s+/g, "").length ?? 0;
          if (isLinked) linked += amount;
          else text += amount;
        } else if (node.nodeType === node.ELEMENT_NODE) {
          const child = node as Element;
          if (!BLOCK.test(child.localName)) read(child, isLinked || child.localName === "a");
          else {
            const inner = measure(child);
            part.text += inner.text;
            part.linked += inner.linked;
            part.prose += inner.prose;
          }
        }
      }
    }
    read(block, block.closest("a") !== null);
    part.own = text + linked >= SHORTEST_PROSE && linked * 2 < text ? text : 0;
    part.text += text;
    part.linked += linked;
    part.prose += part.own;
    return part;
  }
  measure(root);
  return parts;
}

const greatest = (elements: Iterable<Element>, amountOf: (element: Element) => number) =>
  [...elements].filter(amountOf).sort((one, other) => amountOf(other) - amountOf(one))[0];

/** Without the styles, whose classes speak of sizes and colours. */
const namesOf = (element: Element) =>
  ["class", "id", "itemprop"]
    .map((name) => element.getAttribute(name) ?? "")
    .join(" ")
    .replace(/([a-z])([A-Z])/g, "$1-$2")
    .toLowerCase();

/** The box in which the most paragraphs stand side by side, and how much they hold. */
function coreOf(parts: Map<Element, Part>) {
  const amounts = new Map<Element, number>();
  for (const [{ parentElement: box }, { own }] of parts)
    if (own && box && !box.closest(NEVER_ARTICLE)) amounts.set(box, (amounts.get(box) ?? 0) + own);
  const core = greatest(amounts.keys(), (box) => amounts.get(box) ?? 0);
  return { core, amount: (core && amounts.get(core)) ?? 0 };
}

/** The box that the page itself calls its article, unless more is written elsewhere. */
export function namedArticle(root: Element) {
  const parts = partsOf(root);
  const textIn = (element: Element) => parts.get(element)?.text ?? 0;
  const called = [...parts.keys()].filter((element) => CALLED_ARTICLE.test(namesOf(element)));
  const most = greatest(called, textIn);
  if (!most || textIn(most) < coreOf(parts).amount) return undefined;
  return called.findLast((element) => textIn(element) > textIn(most) * 0.75);
}

/**
 * Takes out what stands around the text. A role or a name that a box around the core has, too, says nothing on this
 * page: "sidebar-right" may be its frame, and each chapter on menus may be called "menu". Classes within code colour it.
 */
export function removeBeside(root: Element, roles = BESIDE, names = CALLED_BESIDE) {
  const { core } = coreOf(partsOf(root));
  const groups = new Map(roles.split(", ").map((role) => [role, [...root.querySelectorAll(role)]]));
  for (const element of root.querySelectorAll("*")) {
    if (element.closest("pre, code")) continue;
    for (const [name] of namesOf(element).matchAll(names)) {
      const group = groups.get(name) ?? [];
      groups.set(name, group);
      group.push(element);
    }
  }
  for (const group of groups.values())
    if (!core || !group.some((element) => element.contains(core)))
      for (const element of group) if (!element.querySelector("h1")) element.remove();
}

function removeLineNumbers(root: Element) {
  for (const element of root.querySelectorAll("pre *, figure *, div, td, ul"))
    if (/^[\d\s]+$/.test(element.textContent ?? "") && LINE_NUMBERS.test(namesOf(element))) element.remove();
}

const BOX = /^(?:div|section|aside|article|header|footer|center|main)$/;
const BOX_OR_LIST = /^(?:div|section|aside|article|header|footer|center|main|[ou]l|table)$/;

/** Takes out boxes and lists that lead to other articles. They go as a whole or stay as a whole. */
function removeLinks(root: Element, kinds: RegExp) {
  const parts = partsOf(root);
  const { core } = coreOf(parts);
  for (const [block, { text, linked, prose }] of parts) {
    if (
      !kinds.test(block.localName) ||
      block === root ||
      prose ||
      linked * 2 <= text ||
      (core && block.contains(core))
    )
      continue;
    if (block.parentElement?.closest("li, td, th, dd, dt, blockquote")) continue;
    block.remove();
  }
}

/** The summary stands above the text, beside the title. */
function leadOf(body: Element, article: Element) {
  const parts = partsOf(body);
  const blocks = [...parts.keys()];
  const start = blocks.findIndex((block) => article.contains(block) && parts.get(block)?.own);
  const title = blocks.slice(0, Math.max(0, start)).findLastIndex(({ localName }) => localName === "h1");
  return blocks.slice(title + 1, title < 0 ? 0 : start).filter((block) => {
    const { own = 0, prose = 0 } = parts.get(block) ?? {};
    return own >= SHORTEST_LEAD && own === prose;
  });
}

/** A heading with nothing below it stood above a list of other articles. */
function removeLastHeadings(article: Element) {
  for (const heading of [...article.querySelectorAll("h1, h2, h3, h4, h5, h6")].reverse()) {
    if (!article.textContent?.trimEnd().endsWith(heading.textContent?.trim() ?? "")) return;
    heading.remove();
  }
}

/** The smallest box with most of the paragraphs that the library has chosen. It changes and drops what stands there. */
function boxAround(body: Element, chosen: Element | null | undefined) {
  const chosenMarks = new Set(
    [...(chosen?.querySelectorAll("[data-part]") ?? [])].map((element) => element.getAttribute("data-part")),
  );
  const parts = partsOf(body);
  const held = new Map<Element, number>();
  for (const [block, { own }] of parts)
    if (own && chosenMarks.has(block.getAttribute("data-part")))
      for (let box: Element | null = block; box; box = box.parentElement)
        held.set(box, (held.get(box) ?? 0) + own);
  const all = held.get(body) ?? 0;
  // It may take a note or a summary for the whole.
  if (all < (parts.get(body)?.prose ?? 0) * 0.3) return body;
  const boxes = [...body.querySelectorAll("div, section, article, main, td")];
  return boxes.findLast((box) => (held.get(box) ?? 0) > all * 0.75) ?? body;
}

/** The article of a page with others around it. */
export function findArticle(document: Document) {
  const { body } = document;
  removeLineNumbers(body);
  const named = namedArticle(body);
  const lead = named && leadOf(body, named);
  removeBeside(named ?? body);
  // Within an article, a list of links may be what it is about.
  removeLinks(named ?? body, named ? BOX : BOX_OR_LIST);
  for (const [place, element] of body.querySelectorAll("*").entries())
    element.setAttribute("data-part", `${place}`);
  // The library changes what it reads.
  const found = new Readability(document.cloneNode(true) as Document, {
    // Below that the library tries again and takes the comments, too. In Chinese a short report has no more.
    charThreshold: 200,
    serializer: (node) => node as Element,
  }).parse();
  const article = named ?? boxAround(body, found?.content);
  article.prepend(...(lead ?? leadOf(body, article)));
  removeLastHeadings(article);
  return { title: found?.title, article };
}
