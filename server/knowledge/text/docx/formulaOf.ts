import { DOMParser } from "linkedom";

type Element = ReturnType<DOMParser["parseFromString"]>["documentElement"];

const PLAIN = "0123456789n";
const RAISED = "⁰¹²³⁴⁵⁶⁷⁸⁹ⁿ";

/** What a formula looks like from outside, each group in brackets as one sign. */
function outlineOf(text: string): string {
  const shorter = text.replace(/\([^()]*\)/g, "•");
  return shorter === text ? text : outlineOf(shorter);
}

const inBrackets = (text: string, isClear: RegExp) =>
  isClear.test(outlineOf(text)) ? text : `(${text.trim()})`;
/** A sign, a number or a group: what stands beside it belongs to the whole. */
const asOne = (text: string) => inBrackets(text, /^(?:.?|\d+(?:\.\d+)?)$/su);
/** A product needs no brackets before a fraction stroke, nor behind a sum or a function. */
const asProduct = (text: string) => inBrackets(text, /^[^-+−±=≠<>≤≥,;/]*$/u);

const partsOf = (element: Element, name: string) =>
  [...element.children].filter(({ tagName }) => tagName === `m:${name}`);
const partOf = (element: Element, name: string) => partsOf(element, name).map(textOf).join("");
/** Left out, a setting has its usual value; an empty one means that there is no sign. */
const settingOf = (element: Element, name: string, usual: string) =>
  element.querySelector(`:scope > * > m\\:${name}`)?.getAttribute("m:val") ?? usual;

const above = (text: string) => text && `^${asOne(text)}`;
const below = (text: string) => text && `_${asOne(text)}`;
const bounds = (element: Element) => below(partOf(element, "sub")) + above(partOf(element, "sup"));

function rootOf(element: Element) {
  const degree = partOf(element, "deg");
  const root = asOne(partOf(element, "e"));
  const raised = [...degree].map((sign) => RAISED[PLAIN.indexOf(sign)]);
  return raised.includes(undefined) ? `${root}^(1/${asOne(degree)})` : `${raised.join("")}√${root}`;
}

const rowsOf = (element: Element) =>
  partsOf(element, "mr")
    .map((row) => partsOf(row, "e").map(textOf).join(", "))
    .join("; ");

/** Brackets of any kind. Around a matrix or a binomial they replace those that it would have. */
function groupOf(element: Element) {
  const inner = partsOf(element, "e").map((part) => {
    const [only, ...others] = part.children;
    return only?.tagName === "m:m" && others.length === 0 ? rowsOf(only) : textOf(part);
  });
  return (
    settingOf(element, "begChr", "(") +
    inner.join(settingOf(element, "sepChr", "|")) +
    settingOf(element, "endChr", ")")
  );
}

const WRITERS: Record<string, (element: Element) => string> = {
  "m:t": (element) => element.textContent ?? "",
  "m:sSup": (element) => asOne(partOf(element, "e")) + bounds(element),
  "m:sSub": (element) => asOne(partOf(element, "e")) + bounds(element),
  "m:sSubSup": (element) => asOne(partOf(element, "e")) + bounds(element),
  "m:sPre": (element) => bounds(element) + asOne(partOf(element, "e")),
  "m:limLow": (element) => partOf(element, "e") + below(partOf(element, "lim")),
  "m:limUpp": (element) => partOf(element, "e") + above(partOf(element, "lim")),
  "m:f": (element) =>
    settingOf(element, "type", "bar") === "noBar"
      ? `${partOf(element, "num")}; ${partOf(element, "den")}`
      : `${asProduct(partOf(element, "num"))}/${asOne(partOf(element, "den"))}`,
  "m:rad": rootOf,
  "m:nary": (element) =>
    `${settingOf(element, "chr", "∫")}${bounds(element)} ${asProduct(partOf(element, "e"))}`,
  "m:func": (element) => `${partOf(element, "fName")} ${asProduct(partOf(element, "e"))}`,
  "m:acc": (element) => asOne(partOf(element, "e")) + settingOf(element, "chr", "\u0302"),
  "m:bar": (element) => `${asOne(partOf(element, "e"))}\u0305`,
  "m:d": groupOf,
  "m:m": (element) => `[${rowsOf(element)}]`,
  // An ampersand only says where the lines meet.
  "m:eqArr": (element) =>
    partsOf(element, "e")
      .map((row) => textOf(row).replaceAll("&", ""))
      .join("; "),
};

function textOf(element: Element): string {
  const write = WRITERS[element.tagName];
  if (write) return write(element);
  return [...element.children]
    .filter(({ tagName }) => !tagName.endsWith("Pr"))
    .map(textOf)
    .join("");
}

/** A formula in one line, such as "a^2/(b+1)". */
export const formulaOf = (xml: string) =>
  textOf(new DOMParser().parseFromString(xml, "text/xml").documentElement).trim();
