import { type Color, contrast, mix, parseColor } from "@/core/markdown/colors";

const [BLACK, WHITE]: [Color, Color] = [
  [0, 0, 0, 1],
  [255, 255, 255, 1],
];
/** Below this a sender's choice is given up. It was made for paper: on a dark ground nobody has looked at it. */
const POOR_CONTRAST = { light: 3, dark: 4.5 };
/** For white, which senders write on coloured buttons. */
const POOR_CONTRAST_OF_WHITE = 2;
/** To this it is then raised. */
const GOOD_CONTRAST = 7;
const PLAIN_TEXT_CONTRAST = 12;
const SHADES = [0.1, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9];

/** A lighter or darker shade of a text's colour; nothing where it can be read as it is. */
export function legibleOn(background: Color, color: Color) {
  const isDark = contrast(WHITE, background) > contrast(BLACK, background);
  const isWhite = color.join() === WHITE.join();
  const poor = isWhite ? POOR_CONTRAST_OF_WHITE : POOR_CONTRAST[isDark ? "dark" : "light"];
  if (color[3] === 0 || contrast(mix(background, color, color[3]), background) >= poor) return undefined;
  const far = isDark ? WHITE : BLACK;
  const isGrey = Math.max(color[0], color[1], color[2]) - Math.min(color[0], color[1], color[2]) < 32;
  // Grey stays as faint as it was on the other ground; a colour keeps as much of its hue as it can.
  const good = isGrey ? Math.min(Math.max(contrast(color, far), 4.5), PLAIN_TEXT_CONTRAST) : GOOD_CONTRAST;
  const shades = SHADES.map((share) => mix(color, far, share));
  return shades.find((shade) => contrast(shade, background) >= good) ?? far;
}

const hasOwnText = (element: Element) =>
  [...element.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.nodeValue?.trim());

/** Changes the colour of texts that could not be read on what lies behind them. Backgrounds stay the sender's. */
export function fixEmailColors(root: HTMLElement, { defaultBackground }: { defaultBackground: string }) {
  const colors = new Map<HTMLElement, string>();

  /** `behind` is unknown on a picture. */
  function visit(element: HTMLElement, behind: Color | undefined, isInChanged: boolean) {
    const style = getComputedStyle(element);
    if (style.display === "none") return;
    const own = parseColor(style.backgroundColor);
    const plain = own[3] === 1 ? own : behind && mix(behind, own, own[3]);
    const background = style.backgroundImage === "none" ? plain : undefined;
    const better = background && hasOwnText(element) && legibleOn(background, parseColor(style.color));
    // What stands in a changed element must not inherit its new colour.
    if (better || isInChanged) colors.set(element, better ? `rgb(${better.slice(0, 3)})` : style.color);
    for (const child of element.children) visit(child as HTMLElement, background, Boolean(better));
  }

  // All is read before anything is written, so that styles are worked out once.
  visit(root, parseColor(defaultBackground), false);
  for (const [element, color] of colors) element.style.setProperty("color", color, "important");
}
