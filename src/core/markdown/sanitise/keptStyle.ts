/*
 * Looks up each property of an element's inline style in a table keyed by element name, and tests
 * its value with the check found there. Tables and columns go another way: their raw attribute has
 * to match one pattern as a whole.
 */
import { isAcceptedColor } from "../colors";

type Check = (value: string) => boolean;

const matches =
  (pattern: RegExp): Check =>
  (value) =>
    pattern.test(value);

/**
 * From 1 to 2 with at most two decimals: 1.25 passes, 2.5 and 1.125 do not.
 */
const lineHeight = matches(/^(?:1(?:\.\d{1,2})?|2(?:\.0{1,2})?)$/);
const textBlock = { "text-align": matches(/^(?:left|center|right|justify)$/), "line-height": lineHeight };

const KEPT_PROPERTIES: Record<string, Record<string, Check>> = {
  span: {
    color: isAcceptedColor,
    "background-color": isAcceptedColor,
    "font-size": (value) => {
      // Only the whole part is compared: 12.5px counts as 12 and passes, 7.99px as 7 and is
      // refused.
      const size = /^(\d+)(?:\.\d{1,2})?px$/i.exec(value)?.[1];
      return size !== undefined && Number(size) >= 8 && Number(size) <= 96;
    },
    "font-family": matches(/^[A-Za-z\d ,"'_-]{1,80}$/),
    "line-height": lineHeight,
  },
  mark: {
    "background-color": isAcceptedColor,
    color: (value) => value === "inherit" || isAcceptedColor(value),
  },
  p: textBlock,
  h1: textBlock,
  h2: textBlock,
  h3: textBlock,
  h4: textBlock,
};

const COLUMN_WIDTH = /^\s*min-width:\s*\d+(?:\.\d+)?px;?\s*$/i;

/** The inline style that an element may keep, or nothing: one refused property takes the others along. */
export function keptStyle(element: HTMLElement): string | undefined {
  const written = element.getAttribute("style") ?? "";
  if (element.localName === "table" || element.localName === "col") {
    return COLUMN_WIDTH.test(written) ? written.trim() : undefined;
  }

  const { style } = element;
  const allowed = KEPT_PROPERTIES[element.localName] ?? {};
  const kept: string[] = [];
  // A shorthand is listed here by its longhands, so `background` arrives as several properties,
  // and one without a check refuses the style.
  for (const property of style) {
    const value = style.getPropertyValue(property).trim();
    if (style.getPropertyPriority(property) || !allowed[property]?.(value)) return undefined;
    kept.push(`${property}: ${value}`);
  }
  return kept.join("; ") || undefined;
}
