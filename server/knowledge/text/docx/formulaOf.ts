import { DOMParser } from "linkedom";

type Element = ReturnType<DOMParser["parseFromString"]>["documentElement"];

/** Between the parts of a formula. */
const SIGNS: Record<string, string> = { "m:sSup": "^", "m:sSub": "_", "m:f": "/" };

function partOf(element: Element): string {
  const text = [...element.children].map(textOf).join("");
  return /^.$|^[\d.]+$|^\(.*\)$/su.test(text) ? text : `(${text})`;
}

function textOf(element: Element): string {
  if (element.tagName === "m:t") return element.textContent ?? "";
  const parts = [...element.children].filter(({ tagName }) => !/Pr$/.test(tagName));
  const sign = SIGNS[element.tagName];
  if (sign) return parts.map(partOf).join(sign);
  if (element.tagName === "m:rad") return `√${partOf(parts.at(-1) ?? element)}`;
  return parts.map(textOf).join("");
}

/** A formula in one line, such as "a^2/(b+1)". */
export const formulaOf = (xml: string) =>
  textOf(new DOMParser().parseFromString(xml, "text/xml").documentElement);
