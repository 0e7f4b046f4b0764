import { type Color, contrast, isGrey, mix, parseColor } from "../../markdown/colors";

const WHITE: Color = [255, 255, 255, 1];
/** Of words on a ground that have no colour of their own, in both themes: see note-document.css. */
const INK: Color = [28, 29, 36, 1];
const LINK_INK: Color = [58, 95, 208, 1];
const LEAST_CONTRAST = 3;

const isName = (color: string) => /^[a-z]+$/i.test(color);
const isPale = (ink: string) => contrast(parseColor(ink), WHITE) < LEAST_CONTRAST;

/** The number of a named colour, and black for what is none. */
function createNameReader() {
  const paper = document.createElement("canvas").getContext("2d");
  return (name: string) => {
    if (!paper) return "black";
    paper.fillStyle = "black";
    paper.fillStyle = name;
    return String(paper.fillStyle);
  };
}

/** Notes keep the colours of spans, and only in numbers. Without `keepsNames`, colours that are given by name go. */
export function dropPageColors(page: Document, keepsNames: boolean) {
  const numberOf = createNameReader();
  for (const { style } of page.querySelectorAll<HTMLElement>("span[style]")) {
    const isNamedInk = isName(style.color);
    if (keepsNames && isNamedInk) style.color = numberOf(style.color);
    if (keepsNames && isName(style.backgroundColor)) style.backgroundColor = numberOf(style.backgroundColor);
    const ground = parseColor(style.backgroundColor);
    // Through a faint ground a dark page would be seen.
    if (ground[3] < 1) style.backgroundColor = `rgb(${mix(WHITE, ground, ground[3]).slice(0, 3)})`;
    // Of the named inks the pale ones, such as yellow, were chosen for a dark ground.
    if (isGrey(style.color) || (isNamedInk && isPale(style.color))) style.removeProperty("color");
    if (isGrey(style.backgroundColor)) style.removeProperty("background-color");
  }
}

const INKED = 'span[style^="color"]';

/** A ground on which words cannot be read goes, with the pale inks that were chosen for it. */
export function dropDarkGrounds(pasted: Element, isNote: boolean) {
  for (const span of pasted.querySelectorAll<HTMLElement>("span[style]")) {
    const ground = span.closest<HTMLElement>('span[style*="background-color"]');
    if (!ground) continue;
    const inked = span.closest<HTMLElement>(INKED);
    const color = parseColor(ground.style.backgroundColor);
    const link = span.closest("a") ?? span.querySelector("a");
    // One link does not decide for the words around it. On a dark page, descriptions show links too pale for that.
    const isWhole = link?.contains(span) || link?.text === span.textContent;
    const isAside = isNote && !isWhole && contrast(LINK_INK, color) >= 2.5;
    const ink = inked ? parseColor(inked.style.color) : link && !isAside ? LINK_INK : INK;
    if (contrast(ink, color) >= LEAST_CONTRAST) continue;
    if (span !== ground) {
      span.style.removeProperty("color");
      continue;
    }
    for (const { style } of [inked ?? span, ...span.querySelectorAll<HTMLElement>(INKED)])
      if (isPale(style.color)) style.removeProperty("color");
    // Words that have lost their ink keep a marker on which they read well.
    const isPlain = !link && !span.closest(INKED) && !span.querySelector(INKED);
    if (!isPlain || contrast(INK, color) < 4.5) span.style.removeProperty("background-color");
  }
}
