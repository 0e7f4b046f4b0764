import { Readability } from "@mozilla/readability";

export const BLOCK =
  /^(?:address|article|aside|blockquote|body|caption|center|d[dlt]|details|div|fieldset|fig(?:caption|ure)|footer|form|h[1-6]|header|li|main|[ou]l|p|pre|section|summary|t[dhr]|table|tbody)$/;
const BOXES = "div, section, aside, article, header, footer, center, main";
/** Shorter texts are labels and names. In Chinese a paragraph may have no more. */
const SHORTEST_PROSE = 25;
const SHORTEST_LEAD = 40;
/** A box with this share of the text holds what is wanted; what lies around it does not count. */
const MOST = 0.7;

/** What is no text by its role, such as a menu or a field. */
const BESIDE =
  "nav, footer, aside, form, button, select, dialog, figcaption:not(figure:has(table, pre) *), [role=navigation], [role=banner], [role=contentinfo], [role=search], [role=complementary], [role=dialog]";
/** What publishing systems call the boxes around an article, and what they write for ears alone. */
const CALLED_BESIDE =
  /(?<![a-z\d])(?:side-?bar|comments?|commentlist|kommentar\w*|related|widget|social\w*|shar(?:e|ing)\w*|follow\w*|wx|weixin|wechat|qr\w*|ads?|advert\w*|newsletter|subscri\w*|banner|(?<!recipe-)meta|byline|author|caption(?!-(?:top|bottom))|ratings?|print|copyright|disclaimer|\w*cookie\w*|\w*consent\w*|\w*gdpr\w*|sr-only|visually-hidden|screen-reader-text)(?![a-z\d])/g;
/** What they call its own box. */
const CALLED_ARTICLE =
  /(?<![a-z])(?:(?:article|entry|post|story|news|single|blog)[\s_-]{0,2}(?:body|content|text|txt)|(?<![^ ])entry(?![^ ])|markdown|markdown-(?:body|section)|md-content__inner|e-content|prose|vp-doc|theme-default-content|mw-parser-output|mw-content-text|rich[_-]media[_-]content|field-name-body)(?![a-z])/;

/** Signs outside and within links; of those outside, what stands in paragraphs, and in those of no block within it. */
type Part = Record<"text" | "linked" | "prose" | "own", number>;

/** Without an address, an anchor with a name alone marks a place, often around a heading. Others are buttons. */
const isLink = (element: Element) =>
  element.localName === "a" &&
  (element.hasAttribute("href") || !element.matches("[id]:not([class]), [name]:not([class])"));

/** Each block of a page, in its order: on many pages a paragraph is no "p" but a box, or a line in one. */
function partsOf(root: Element) {
  const parts = new Map<Element, Part>();
  function measure(block: Element, isInLink: boolean) {
    const part = { text: 0, linked: 0, prose: 0, own: 0 };
    parts.set(block, part);
    const line = { text: 0, linked: 0 };
    function read(element: Element, isLinked: boolean) {
      for (const node of element.childNodes) {
        const { localName } = node as Element;
        if (node.nodeType === node.TEXT_NODE)
          line[isLinked ? "linked" : "text"] += squeezed(node.textContent).length;
        else if (localName && !BLOCK.test(localName))
          read(node as Element, isLinked || isLink(node as Element));
        else if (localName) {
          const inner = measure(node as Element, isLinked);
          for (const kind of ["text", "linked", "prose"] as const) part[kind] += inner[kind];
        }
      }
    }
    read(block, isInLink);
    if (line.text + line.linked >= SHORTEST_PROSE && line.linked * 2 < line.text) part.own = line.text;
    part.text += line.text;
    part.linked += line.linked;
    part.prose += part.own;
    return part;
  }
  measure(root, false);
  return parts;
}

const greatest = (elements: Iterable<Element>, amountOf: (element: Element) => number) =>
  [...elements].filter(amountOf).sort((one, other) => amountOf(other) - amountOf(one))[0];

/** Without the styles, whose classes speak of sizes and colours. A heading's id is made of its words. */
const namesOf = (element: Element) =>
  (/^h[1-6]$/.test(element.localName) ? ["class", "itemprop"] : ["class", "id", "itemprop"])
    .map((name) => element.getAttribute(name) ?? "")
    .join(" ")
    .replace(/([a-z])([A-Z])/g, "$1-$2")
    .toLowerCase();

/** The box in which the most paragraphs stand side by side. */
function coreOf(parts: Map<Element, Part>) {
  const amounts = new Map<Element, number>();
  for (const [{ parentElement: box }, { own }] of parts)
    if (own && box && !box.closest("#comments, .comments, .comment-list, .commentlist"))
      amounts.set(box, (amounts.get(box) ?? 0) + own);
  return greatest(amounts.keys(), (box) => amounts.get(box) ?? 0);
}

/**
 * The box that the page itself calls its article, unless more is written elsewhere. A question and its answers have one
 * each, and so have the leaves of a product: then it is the box around them.
 */
export function namedArticle(root: Element) {
  const parts = partsOf(root);
  const textIn = (element: Element | undefined) => (element && parts.get(element)?.text) ?? 0;
  const called = [...parts.keys()].filter((element) => CALLED_ARTICLE.test(namesOf(element)));
  const most = textIn(greatest(called, textIn));
  if (most < textIn(coreOf(parts))) return undefined;
  const article = called.findLast((element) => textIn(element) > most * MOST);
  const alike = called.filter((element) => element.className === article?.className);
  // Summaries of other articles may have the same name, but are short.
  const isOneOfMany = textIn(article) < alike.reduce((sum, element) => sum + textIn(element), 0) * MOST;
  const leaves = article?.parentElement?.querySelectorAll(":scope > [role=tabpanel]") ?? [];
  const wanted = [...(isOneOfMany ? alike : []), ...(article?.matches("[role=tabpanel]") ? leaves : [])];
  let box: Element | null | undefined = article;
  while (box && !wanted.every((element) => box?.contains(element))) box = box.parentElement;
  return box ?? undefined;
}

/**
 * Takes out what stands around the text. A name that a box around the core has, too, says nothing on this page:
 * "sidebar-right" may be its frame, and each chapter on menus may be called "menu". Classes within code colour it.
 */
export function removeBeside(root: Element, text = root, roles = BESIDE, names = CALLED_BESIDE) {
  const core = coreOf(partsOf(text));
  const namesIn = (element: Element) => [...namesOf(element).matchAll(names)].map(([name]) => name);
  const elements = [...root.querySelectorAll("*")];
  const around = new Set(elements.filter((element) => core && element.contains(core)));
  const framing = new Set([...around].flatMap(namesIn));
  const besides = new Set(root.querySelectorAll(roles));
  for (const element of elements)
    if (besides.has(element) || namesIn(element).some((name) => !framing.has(name)))
      if (!around.has(element) && !element.closest("pre, code") && !element.querySelector("h1"))
        element.remove();
}

/**
 * Takes out boxes that lead to other articles, and lines that end with a link to another page of this site. Lists go as a
 * whole or stay as a whole; within an article they may be what it is about.
 */
function removeLinks(root: Element, withLists: boolean) {
  const home = root.ownerDocument.querySelector("link[rel=canonical]")?.getAttribute("href");
  const origin = /^https?:\/\/[\w.:-]+/.exec(home ?? "")?.[0] ?? "/";
  const parts = partsOf(root);
  const core = coreOf(parts);
  // Where little but links is written, they are the text.
  if (!core) return;
  const isOfLinks = ({ text, linked }: Part) => linked * 2 > text;
  for (const [block, part] of parts) {
    if (block === root || part.prose || !isOfLinks(part) || block.contains(core)) continue;
    if (core.contains(block) && isOfLinks(parts.get(core) ?? part)) continue;
    if (block.parentElement?.closest("li, td, th, dd, dt, blockquote")) continue;
    const end = squeezed([...block.querySelectorAll("a")].at(-1)?.textContent);
    const isLine =
      block.localName === "p"
        ? squeezed(block.textContent).endsWith(end)
        : withLists && block.matches("ul, ol, table");
    const leadsOn = !block.querySelector(`a:not([href^="/"], [href^="${origin}"])`);
    if (block.matches(BOXES) || (isLine && leadsOn)) block.remove();
  }
}

/** The summary stands above the text, beside the title. */
export function leadOf(body: Element, article: Element) {
  const parts = partsOf(body);
  const blocks = [...parts.keys()];
  const start = blocks.findIndex((block) => article.contains(block) && parts.get(block)?.own);
  const name = squeezed(body.ownerDocument.querySelector("title")?.textContent);
  const isTitle = ({ localName, textContent }: Element) =>
    localName === "h1" ||
    (/^h\d$/.test(localName) && /\S/.test(textContent ?? "") && name.startsWith(squeezed(textContent)));
  const title = blocks.slice(0, Math.max(0, start)).findLastIndex(isTitle);
  return blocks.slice(title + 1, title < 0 ? 0 : start).filter((block) => {
    const { own = 0, prose = 0 } = parts.get(block) ?? {};
    return own >= SHORTEST_LEAD && own === prose;
  });
}

/** A heading with nothing below it stood above a list of other articles. */
function removeLastHeadings(article: Element) {
  for (const heading of [...article.querySelectorAll("h1, h2, h3, h4, h5, h6")].reverse()) {
    const words = heading.textContent?.trim() ?? "";
    // Some pages write whole paragraphs as headings.
    if (words.length > 100 || !article.textContent?.trimEnd().endsWith(words)) return;
    heading.remove();
  }
}

/** The smallest box with most of the paragraphs that the library has chosen. It changes and drops what stands there. */
function boxAround(body: Element, chosen: string) {
  const parts = partsOf(body);
  const held = new Map<Element, number>();
  for (const [block, { own }] of parts)
    if (own && chosen.includes(squeezed(block.textContent)))
      for (let box: Element | null = block; box; box = box.parentElement)
        held.set(box, (held.get(box) ?? 0) + own);
  const all = held.get(body) ?? 0;
  // It may take a note, a summary or the page's last line for the whole.
  if (all < Math.max(100, (parts.get(body)?.prose ?? 0) * 0.3)) return body;
  const boxes = [...body.querySelectorAll(`${BOXES}, td`)];
  return boxes.findLast((box) => (held.get(box) ?? 0) > all * MOST) ?? body;
}

const squeezed = (text: string | null | undefined) => text?.replace(/\s+/g, "") ?? "";

/** The article of a page with others around it. */
export function findArticle(document: Document) {
  const { body } = document;
  const named = namedArticle(body);
  removeBeside(body, named);
  removeLinks(named ?? body, !named);
  // The library changes what it reads. Below 500 signs it would try again and take the comments, too.
  const found = new Readability(document.cloneNode(true) as Document, { charThreshold: 200 }).parse();
  const article = named ?? boxAround(body, squeezed(found?.textContent));
  article.prepend(...leadOf(body, article));
  removeLastHeadings(article);
  return { title: found?.title, article };
}
