import { isExists } from "date-fns";
import { type HTMLElement, parse } from "node-html-parser";
import { markdownOf } from "../../core/markdownOf";

/** A note as the export's page has it. */
interface Memo {
  /** "yyyy-MM-dd HH:mm:ss"; empty when the page gives no real time. */
  time: string;
  text: string;
  /** The words of each recording that flomo has written down. */
  said: string[];
  /** The addresses of its files, as they are written. */
  addresses: string[];
}

const MEMO_START = /<div\s[^<>]{0,200}?class=["'](?:[\w-]+ )*memo[ "']/g;
/** Many times the longest note that flomo takes. Parsing more in one go would hold up the server. */
const MOST_CHARACTERS = 200_000;
const MOST_TAGS = 5000;
const MOST_NESTING = 40;
const UNREADABLE: Memo = { time: "", text: "", said: [], addresses: [] };
const MARKS: Record<string, string> = {
  STRONG: "**",
  B: "**",
  EM: "*",
  I: "*",
  S: "~~",
  DEL: "~~",
  CODE: "`",
};

function timeOf(text: string) {
  const [, year, month, day, clock, seconds = ":00"] =
    /^(\d{4})-(\d\d)-(\d\d) ((?:[01]\d|2[0-3]):[0-5]\d)(:[0-5]\d)?$/.exec(text.trim()) ?? [];
  const isReal = isExists(Number(year), Number(month) - 1, Number(day));
  return isReal ? `${year}-${month}-${day} ${clock}${seconds}` : "";
}

/** Writes into the tree what `markdownOf` would drop: emphasis and the addresses of links. */
function spellOut(element: HTMLElement, depth = 0) {
  if (depth > MOST_NESTING) throw new RangeError("Nested too deeply");
  if (element.tagName === "PRE") return;
  for (const child of element.children) spellOut(child, depth + 1);
  const words = element.textContent.trim();
  const mark = MARKS[element.tagName];
  if (mark && words && !element.querySelector("br, p")) {
    element.prepend(mark);
    element.append(mark);
  }
  const address = element.tagName === "A" && element.getAttribute("href")?.trim();
  // Left in this form: by its text a later import knows the note again.
  if (address && /^https?:\/\//i.test(address))
    element.textContent = words === address ? ` ${address} ` : `${words} ${address} `;
}

function textOf(content: HTMLElement) {
  spellOut(content);
  // In flomo a paragraph is a line, and an empty one an empty line.
  for (const line of content.children.filter(({ tagName }) => tagName === "P")) {
    line.tagName = "span";
    if (line.lastChild?.rawTagName !== "br") line.appendChild(parse("<br>").firstChild as HTMLElement);
  }
  return markdownOf(content);
}

function readMemo(html: string): Memo {
  const memo = parse(html, { blockTextElements: { script: false, style: false } });
  const content = memo.querySelector(".content");
  const addresses = memo
    .querySelectorAll(".content img, .files [src], .files [href]")
    .map((element) => element.getAttribute("src") ?? element.getAttribute("href") ?? "");
  return {
    time: timeOf(memo.querySelector(".time")?.textContent ?? ""),
    addresses: addresses.filter(Boolean),
    text: content ? textOf(content) : "",
    said: memo.querySelectorAll(".files .audio-player__content").map(textOf).filter(Boolean),
  };
}

/** The notes of a page, each parsed only when it is asked for. */
export function* memosOf(page: string): Generator<Memo> {
  const starts = page.matchAll(MEMO_START);
  let from = starts.next().value?.index;
  while (from !== undefined) {
    const to = starts.next().value?.index;
    yield tryReading(page.slice(from, to));
    from = to;
  }
}

function tryReading(html: string) {
  if (html.length > MOST_CHARACTERS || html.split("<").length > MOST_TAGS) return UNREADABLE;
  try {
    return readMemo(html);
  } catch {
    return UNREADABLE;
  }
}
