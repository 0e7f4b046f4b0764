import { Emoji, GFM, type MarkdownConfig, parser, Subscript, Superscript } from "@lezer/markdown";
import { type HashtagMatch, readHashtag, scanNoteHashtags } from "./hashtags";
import { WEB_ADDRESS, webAddresses } from "./web-address";

/** The dialect of the composer, so that both see the same code and links. */
const markdown = parser.configure([GFM, Subscript, Superscript, Emoji, webAddresses]);

/** The parser's time grows with the square of a paragraph or a nesting. Beyond these limits a text counts as plain. */
const MOST_CHARACTERS = 200_000;
const MOST_NESTING = 40;
/** Work is counted in characters that the parser may search. */
const MOST_WORK = 50_000_000;
const WORK_OF_A_BLOCK = 2000;

/** From each of these, and from each of several spaces, the parser may search the rest of the paragraph. */
const MARKS = new Set([..."[]<*_~^`&:@"].map((mark) => mark.charCodeAt(0)));
const SPACE = 32;

/** Counts work and not time, so that client and backend find the same tags. */
function createLimits(text: string): MarkdownConfig {
  let work = 0;
  return {
    parseBlock: [
      {
        name: "BlockLimit",
        before: "LinkReference",
        parse(context) {
          work += WORK_OF_A_BLOCK;
          if (context.depth <= MOST_NESTING && work <= MOST_WORK) return false;
          context.nextLine();
          return true;
        },
        // What may be the definition of a link is read anew with each of its lines, at ten times the cost of a search.
        endLeaf(_context, _line, { start, content }) {
          if (text[start] !== "[") return false;
          work += content.length * 10;
          return work > MOST_WORK;
        },
      },
    ],
    parseInline: [
      {
        name: "InlineLimit",
        before: "Escape",
        parse(context, next, position) {
          const inGap = next === SPACE && context.char(position + 1) === SPACE;
          if (inGap || MARKS.has(next)) work += context.end - position;
          return work > MOST_WORK ? context.end : -1;
        },
      },
    ],
  };
}

const TAG_IGNORED_NODES = new Set([
  "InlineCode",
  "FencedCode",
  "CodeBlock",
  "Link",
  "Image",
  "Autolink",
  "HTMLBlock",
  "HTMLTag",
  "Escape",
]);

/** Behind this many characters a "#" begins no tag: reading megabytes of them would take seconds. */
const MOST_SCANNED = 1_000_000;
/** A tag that ends this near to that limit may go on behind it, after a "/" or inside an emoji. */
const CUT_MARGIN = 32;

const scanWithinLimit = (text: string) =>
  text.length <= MOST_SCANNED
    ? scanNoteHashtags(text)
    : scanNoteHashtags(text, 0, MOST_SCANNED).filter(({ to }) => to < MOST_SCANNED - CUT_MARGIN);

type Stretch = Pick<HashtagMatch, "from" | "to">;

/** Both stand in the order of the text. */
function withoutThoseIn(ranges: Stretch[], tags: HashtagMatch[]) {
  let next = 0;
  return tags.filter(({ from }) => {
    while (ranges[next] && (ranges[next]?.to ?? 0) <= from) next++;
    return from < (ranges[next]?.from ?? Number.POSITIVE_INFINITY);
  });
}

/** The hashtags of a note's text: those in code, links, images and HTML are none. */
function findNoteHashtags(text: string): HashtagMatch[] {
  if (!text.includes("#")) return [];
  const ignored: Stretch[] = [];
  const tree = markdown.configure(createLimits(text)).parse(text.slice(0, MOST_CHARACTERS));
  tree.iterate({
    enter({ name, from, to }) {
      if (!TAG_IGNORED_NODES.has(name)) return true;
      ignored.push({ from, to });
      return false;
    },
  });
  return withoutThoseIn(ignored, scanWithinLimit(text));
}

/** What stands behind the "#" of an address is a tag, too, but with another one the address leads elsewhere. */
function findChangeableHashtags(text: string): HashtagMatch[] {
  const addresses = [...text.matchAll(WEB_ADDRESS)].map(({ 0: { length }, index }) => ({
    from: index,
    to: index + length,
  }));
  return withoutThoseIn(addresses, findNoteHashtags(text));
}

/** The tags of a note, each once, in the order of their first appearance. */
export const extractNoteTags = (text: string): string[] => [
  ...new Set(findNoteHashtags(text).map(({ value }) => value)),
];

/**
 * Changes the hashtags inside a note's text, but no address. Where the change gives null, the "#" alone goes: the words
 * stay and are no tag any more.
 */
export function rewriteNoteTags(text: string, change: (tag: string) => string | null): string {
  // No tag reads on across a removed one, so what stands before that is not searched again.
  let settled = "";
  let result = "";
  let done = 0;
  for (const { from, to, value } of findChangeableHashtags(text)) {
    const changed = change(value);
    if (changed === value) continue;
    result += text.slice(done, from);
    done = to;
    if (changed === null) {
      const words = text.slice(from + 1, to);
      // "##工作" must not become "#工作", nor "#家#工作" the new tag "#家工作".
      result = result.replace(/(?<![\\#])#+$/, "");
      const open = readsOn(result, words);
      settled += result + (open ? ` ${words}` : words);
      result = "";
    } else {
      const rest = text.slice(to, to + 8);
      const apart = readHashtag(`#${changed}${rest}`, 0)?.value === changed;
      result += apart ? `#${changed}` : `#${changed} `;
    }
  }
  return settled + result + text.slice(done);
}

/** Whether a hashtag that begins before would take in what is put after it. */
function readsOn(before: string, after: string) {
  const start = before.lastIndexOf("#");
  return start >= 0 && (readHashtag(before.slice(start) + after, 0)?.to ?? 0) > before.length - start;
}
