import { Readability } from "@mozilla/readability";

export const BLOCK =
  /^(?:address|article|aside|blockquote|body|caption|center|d[dlt]|details|div|fieldset|fig(?:caption|ure)|footer|form|h[1-6]|header|li|main|[ou]l|p|pre|section|summary|t[dhr]|table|tbody)$/;
/** Shorter texts are labels and names. In Chinese a paragraph may have no more. */
const SHORTEST_PROSE = 25;
const SHORTEST_LEAD = 40;

/** What is no text by its role, such as a menu or a field. */
const BESIDE =
  "nav, footer, aside, form, button, select, dialog, figcaption, [role=navigation], [role=banner], [role=contentinfo], [role=search], [role=complementary], [role=dialog]";
/** What publishing systems call the boxes around an article. */
const CALLED_BESIDE =
  /(?<![a-z\d])(?:side-?bar|comments?|commentlist|kommentar\w*|related|widget|social\w*|shar(?:e|ing)\w*|follow\w*|wx|weixin|wechat|qr\w*|ads?|advert\w*|newsletter|subscri\w*|banner|meta|byline|author|caption|ratings?|print|copyright|disclaimer|\w*cookie\w*|\w*consent\w*|\w*gdpr\w*)(?![a-z\d])/g;
/** What they call its own box. */
const CALLED_ARTICLE =
  /(?<![a-z])(?:article|entry|post|story|news|single|blog|main)[\s_-]{0,2}(?:body|content|text|txt)(?![a-z])/;

/** What may be longer than the article. */
const NEVER_ARTICLE = "#comments, .comments, .comment-list, .commentlist";

interface Part {
  signs: number;
  linked: number;
  /** Signs in paragraphs to be read, neither labels nor links. */
  prose: number;
  /** Of these, what stands in the part itself and in no block within it. */
  own: number;
}

/** Each block of a page, in its order: on many pages a paragraph is no "p" but a box, or a line in one. */
function partsOf(root: Element) {
  const parts = new Map<Element, Part>();
  function measure(block: Element) {
    const part: Part = { signs: 0, linked: 0, prose: 0, own: 0 };
    parts.set(block, part);
    let signs = 0;
    let linked = 0;
    function read(element: Element, isLinked: boolean) {
      for (const node of element.childNodes) {
        if (node.nodeType === node.TEXT_NODE) {
          const amount = node.textContent?.replace(/\s+/g, "").length ?? 0;
          signs += amount;
          if (isLinked) linked += amount;
        } else if (node.nodeType === node.ELEMENT_NODE) {
          const child = node as Element;
          if (!BLOCK.test(child.localName)) read(child, isLinked || child.localName === "a");
          else {
            const inner = measure(child);
            part.signs += inner.signs;
            part.linked += inner.linked;
            part.prose += inner.prose;
          }
        }
      }
    }
    read(block, block.closest("a") !== null);
    part.own = signs >= SHORTEST_PROSE && linked * 3 < signs ? signs : 0;
    part.signs += signs;
    part.linked += linked;
    part.prose += part.own;
    return part;
  }
  measure(root);
  return parts;
}

type Amount = (element: Element) => number;

const proseIn =
  (parts: Map<Element, Part>): Amount =>
  (element) =>
    parts.get(element)?.prose ?? 0;

const greatest = (elements: Iterable<Element>, amountOf: Amount) =>
  [...elements].filter(amountOf).sort((one, other) => amountOf(other) - amountOf(one))[0];

const namesOf = (element: Element) =>
  ["class", "id", "itemprop"]
    .map((name) => element.getAttribute(name) ?? "")
    .join(" ")
    .replace(/([a-z])([A-Z])/g, "$1-$2")
    .toLowerCase();

/** The box in which the most paragraphs stand side by side, within what the page itself calls its article. */
function coreOf(root: Element) {
  const parts = partsOf(root);
  const called = [...parts.keys()].filter((element) => CALLED_ARTICLE.test(namesOf(element)));
  const article = greatest(called, proseIn(parts)) ?? root;
  const amounts = new Map<Element, number>();
  for (const [{ parentElement: box }, { own }] of parts)
    if (own && box && article.contains(box) && !box.closest(NEVER_ARTICLE))
      amounts.set(box, (amounts.get(box) ?? 0) + own);
  return greatest(amounts.keys(), (box) => amounts.get(box) ?? 0) ?? article;
}

/**
 * Takes out what stands around the text. A role or a name that a box around the core has, too, says nothing on this
 * page: "sidebar-right" may be its frame, and each chapter on menus may be called "menu".
 */
export function removeBeside(root: Element, roles = BESIDE, names = CALLED_BESIDE) {
  const core = coreOf(root);
  const groups = new Map(roles.split(", ").map((role) => [role, [...root.querySelectorAll(role)]]));
  for (const element of root.querySelectorAll("*"))
    for (const [name] of namesOf(element).matchAll(names)) {
      const group = groups.get(name) ?? [];
      groups.set(name, group);
      group.push(element);
    }
  for (const group of groups.values())
    if (!group.some((element) => element.contains(core)))
      for (const element of group) if (!element.querySelector("h1")) element.remove();
}

/** Lists of links and what leads to other pages, but for links within a paragraph. */
function removeLinks(root: Element) {
  for (const [block, { signs, linked, prose }] of partsOf(root))
    if (block !== root && prose === 0 && linked * 3 > signs) block.remove();
}

/** The smallest box with most of the text. What stands beside it is on the site, its authors or other articles. */
function smallestBox(article: Element) {
  const amountIn = proseIn(partsOf(article));
  const boxes = [...article.querySelectorAll("div, section, article, main, td")];
  return boxes.findLast((box) => amountIn(box) > amountIn(article) * 0.75) ?? article;
}

/** The summary stands above the text, beside the title, where the library does not look. */
function leadOf(parts: Map<Element, Part>, article: Element) {
  const blocks = [...parts.keys()];
  const [first] = [...partsOf(article)].find(([, { own }]) => own > 0) ?? [];
  const start = blocks.findIndex((block) => block.textContent === first?.textContent);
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

/** The article of a page with others around it. */
export function findArticle(document: Document) {
  removeBeside(document.body);
  removeLinks(document.body);
  // The library changes what it reads.
  const body = document.body.cloneNode(true) as Element;
  const parts = partsOf(body);
  const found = new Readability(document, {
    // Below that the library tries again and takes the comments, too. In Chinese a short report has no more.
    charThreshold: 200,
    serializer: (node) => node as Element,
  }).parse();
  let article = found?.content && smallestBox(found.content);
  // The library may take a note or a summary for the whole.
  if (article && proseIn(partsOf(article))(article) > proseIn(parts)(body) * 0.3)
    article.prepend(...leadOf(parts, article));
  else article = body;
  removeLastHeadings(article);
  return { title: found?.title, article };
}
