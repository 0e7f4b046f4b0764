/**
 * Which signs of a typed text are markup, and which are text: the one rule for quick notes, cloud notes, excerpts and
 * what is typed or pasted anywhere. Stored Markdown in which text has backslashes is read by Markdown's own rules.
 */

/** A star between numbers or letters, or between blanks, is a times sign: "2*3*4", "a * b". */
export const TIMES = String.raw`(?:(?<=[\w)])\*(?=[\w(])|(?<=\s)\*(?=\s))`;
/** "138****5678" */
const HIDDEN_DIGITS = String.raw`(?<=\d)\*{4,}(?=\d)`;
/** What can stand between stars. */
export const STARRED = String.raw`(?:[^*\n]|${TIMES}|${HIDDEN_DIGITS})+(?!${HIDDEN_DIGITS})`;

/** What makes a line a heading, an item or a quote, with the blanks around it: "- ", "1. ", "> ", "## ", "- [ ] ". */
export const LINE_SIGNS = String.raw`^(?:[ \t]*(?:>|(?:[-*+]|\d+[.)]|#{1,6}|\[[ xX]\])(?=[ \t])))*[ \t]*`;

/** What no formatted words begin with. */
const ENDING = String.raw`(?:[\s\p{Pe}\p{Pf}，。、；：]|[,.;:/](?!\w))`;
/** The part of a text that signs can stand around. */
export const FORMATTABLE = new RegExp(`(?<=^${ENDING}*)(?!${ENDING}).+`, "su");

/** A pair of these is no markup: "x**2 + y**2", "张**（组长）、李**（组员）". */
const IN_WORD = String.raw`(?:(?<=[\w)])\*\*(?=[\d(])|(?<=\p{L})\*\*(?=\p{Ps}))`;
/**
 * Words in bold that begin with a title, and no names: "请看**《合同》第3条**（附件）". Another family name may follow a
 * title: "张**《我的家》、李**（三班）".
 */
const TITLED = String.raw`\*\*[《〈「『【\[][^*\n]*(?<![\s\p{Pe}\p{Pf}、，；：和与]\p{L})\*\*(?![《〈「『【\[])`;

/** Stars that open no markup, by any rules: they hide something, or are an operator. */
export const PLAIN_STARS = [
  // "张** 138****5678"
  String.raw`\*{4,}|\*\*(?=\s[^*\n]*\*{4})`,
  // "a***b@c.cn", "密码 ***，"
  String.raw`(?<=\w)\*\*\*(?=\w)|\*\*\*(?=@|${ENDING})`,
  // "张**，李**"
  String.raw`(?<=[^\s*])\*\*+(?=(?!\s)${ENDING}+(?!\*|${ENDING}))`,
  // "2 ** 3 ** 2"
  String.raw`(?<=[\w)]\s)\*\*(?=\s[\w(])`,
  String.raw`(?!${TITLED})${IN_WORD}(?=[^*\n]*${IN_WORD})`,
].join("|");

/**
 * A single star and two tildes are text more often than markup: "苹果*2，梨*3", "支持 *.jpg、*.png", "谢谢~~明天见~~". So
 * they format only words that begin behind white space or punctuation. What closes a bracket or a quote counts only
 * before a letter: "《活着》*2，《三体》*3". The last character there ends what a reader has set aside.
 */
const apart = (sign: string) =>
  String.raw`(?:(?<![^\s\p{Ps}\p{Pi}，。、；：！？…—,;:!?])|(?<=["'\p{Pf}》】」』\uFDD1])(?=${sign}\p{L}))${sign}`;

/** A blank that hardly shows. The composer parts signs with it from the word before them. */
export const HAIR_SPACE = "\u200a";

const BOLD = String.raw`\*\*[^*\n]+\*\*`;
/** Faces begin with a sign: "(*^_^*)". The last character begins what a reader has set aside. */
const FIRST_ITALIC = String.raw`[\p{L}\p{N}\p{Ps}\p{Pi}\p{Emoji_Presentation}"~\x60\uFDD0]`;

function markupBefore(next: string, opening = apart) {
  const kinds = [
    String.raw`\x60[^\x60\n]+\x60`,
    PLAIN_STARS,
    String.raw`\*\*\*(?<boldItalic>(?!\s)${STARRED}(?<![\s,，、]))\*\*\*`,
    // "张** 李**" has a blank on one side alone. But "**一、**背景" is a number in bold.
    String.raw`\*\*(?<bold>[\d一二三四五六七八九十]+、|(?!\s)${STARRED}(?<![\s、])|\s${STARRED}(?<=\s))\*\*`,
    String.raw`${opening("~~")}(?<struck>[^~\s\p{Pe}\p{Pf}.,，、][^~\n]*)(?<![\s,，、])~~(?![*~])${next}`,
    String.raw`${opening(String.raw`\*`)}(?<italic>(?:${FIRST_ITALIC}|${BOLD})(?:[^*\n]|${BOLD})*)(?<![\s,，、])(?!${TIMES})\*(?![*~\d])${next}`,
  ];
  // Most characters are no signs, and passed over quickly.
  return new RegExp(String.raw`(?=[*~\x60])(?:${kinds.join("|")})`, "gu");
}

const IN_TYPED = markupBefore("");
/** Whoever types sees what the signs do. In a copied text the words must end there, too: "*姓名：*电话：". */
export const IN_COPIED = markupBefore(String.raw`(?![^\s\p{P}])`);
/** "牛奶*2，鸡蛋*10个" */
const PRODUCT = String.raw`\*[\d.]+\p{L}?[\s，、；,;（(]`;
/** In a stored Markdown marked words may begin inside a sentence: "很*重要*的". Signs behind a backslash are text. */
export const IN_STORED = markupBefore(
  String.raw`(?<!\\[*~]+)`,
  (sign) => String.raw`(?!${TIMES}|${PRODUCT})(?<![\\${sign.at(-1)}])${sign}`,
);

const SIGNS = { boldItalic: "***", bold: "**", struck: "~~", italic: "*" } as const;

export type Sign = (typeof SIGNS)[keyof typeof SIGNS];

interface Markup {
  from: number;
  /** Stands on both sides of the words. */
  sign: Sign;
  words: string;
}

/** The markup of a text, without what stands inside other markup. Most texts have no signs, and cost little. */
export const findMarkup = (text: string, markup = IN_TYPED): Markup[] =>
  [...(/[*~]/.test(text) ? text.matchAll(markup) : [])].flatMap(({ index, groups = {} }) => {
    const kind = (Object.keys(SIGNS) as (keyof typeof SIGNS)[]).find((name) => groups[name]);
    return kind ? { from: index, sign: SIGNS[kind], words: groups[kind] ?? "" } : [];
  });

/** Writes each piece of markup in another way, from the inside out. `keep` gets the text around them. */
export function replaceMarkup(
  text: string,
  write: (sign: Sign, words: string) => string,
  keep = (plain: string) => plain,
  markup = IN_TYPED,
): string {
  let written = "";
  let end = 0;
  for (const { from, sign, words } of findMarkup(text, markup)) {
    written += keep(text.slice(end, from)) + write(sign, replaceMarkup(words, write, keep, markup));
    end = from + words.length + 2 * sign.length;
  }
  return written + keep(text.slice(end));
}

/** For places that show a text in one line, without its look. */
export const withoutMarkup = (text: string, markup = IN_TYPED) =>
  replaceMarkup(text, (_, words) => words, undefined, markup).replace(/^[ \t]*\*(?:[ \t]|\**$)/gm, "");

const LABEL_SIGNS = String.raw`(?:\\.|[^[\]\\\n])*`;
/** Of brackets it takes pairs alone, and few: from each "[" a long text would else be searched to its end. */
const LABEL = String.raw`${LABEL_SIGNS}(?:\[[^[\]\n]*\]${LABEL_SIGNS}){0,20}`;
/** The rest of an address. It may hold brackets of its own, and one that is not closed. */
const TO_BRACKET = String.raw`[^()\n]*(?:\([^()\n]*(?:\)[^\s()]*)?)?\)`;
/** With the signs of the line that it begins: "- ![](a.png)". */
const PICTURE = new RegExp(String.raw`(?:${LINE_SIGNS})?!\[${LABEL}\]\(${TO_BRACKET}[ \t]*`, "gm");
/** Brackets in front of anything but an address are text: "a[0](首项)". */
const LINK = new RegExp(
  [
    String.raw`\[\[note:\d+\\?\|((?:(?!\[\[)[^\]\n])*)\]\]`,
    String.raw`(?<![!\\])\[(?!\])(${LABEL})\]\((?:https?:|mailto:|attachment:|/uploads/|/api/)${TO_BRACKET}`,
  ].join("|"),
  "gi",
);

/** A text as it reads: links by their names, no pictures, and no signs that only give words their look. */
export const plainText = (text: string, markup?: RegExp) =>
  withoutMarkup(
    text.replace(LINK, (_, note, label) => note ?? label.replaceAll("\\]", "]")).replace(PICTURE, ""),
    markup,
  ).replace(/`([^`\n]+)`/g, "$1");

/** No name is as long, whatever pictures and addresses stand before its words. */
const BEGINNING_LENGTH = 5000;

/** What a text goes by that has no title. Whoever shows it cuts it. */
export function wordsOf(text: string) {
  const beginning = text.slice(0, BEGINNING_LENGTH);
  return plainText(beginning).trim() || (beginning.includes("![") ? "图片" : beginning.trim());
}
