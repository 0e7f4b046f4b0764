import { Emoji, GFM, parser, Subscript, Superscript } from "@lezer/markdown";
import { type HashtagMatch, readHashtag, scanNoteHashtags } from "./hashtags";

/** The dialect of the composer, so that both see the same code and links. */
const markdown = parser.configure([GFM, Subscript, Superscript, Emoji]);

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

/** The hashtags of a note's text: those in code, links, images and HTML are none. */
function findNoteHashtags(text: string): HashtagMatch[] {
  if (!text.includes("#")) return [];
  const ignored: { from: number; to: number }[] = [];
  markdown.parse(text).iterate({
    enter({ name, from, to }) {
      if (!TAG_IGNORED_NODES.has(name)) return true;
      ignored.push({ from, to });
      return false;
    },
  });
  let next = 0;
  return scanNoteHashtags(text).filter(({ from }) => {
    while (ignored[next] && (ignored[next]?.to ?? 0) <= from) next++;
    return from < (ignored[next]?.from ?? Number.POSITIVE_INFINITY);
  });
}

/** The tags of a note, each once, in the order of their first appearance. */
export const extractNoteTags = (text: string): string[] => [
  ...new Set(findNoteHashtags(text).map(({ value }) => value)),
];

/**
 * Changes the hashtags inside a note's text. Where the change gives null, the "#" alone goes: the words stay and are no
 * tag any more.
 */
export function rewriteNoteTags(text: string, change: (tag: string) => string | null): string {
  let result = "";
  let done = 0;
  for (const { from, to, value } of findNoteHashtags(text)) {
    const changed = change(value);
    if (changed === value) continue;
    result += text.slice(done, from);
    done = to;
    if (changed === null) {
      const words = text.slice(from + 1, to);
      // "##工作" must not become "#工作", nor "#家#工作" the new tag "#家工作".
      result = result.replace(/(?<![\\#])#+$/, "");
      const open = readsOn(result, words);
      result += open ? ` ${words}` : words;
    } else {
      const rest = text.slice(to, to + 8);
      const apart = readHashtag(`#${changed}${rest}`, 0)?.value === changed;
      result += apart ? `#${changed}` : `#${changed} `;
    }
  }
  return result + text.slice(done);
}

/** Whether a hashtag that begins before would take in what is put after it. */
function readsOn(before: string, after: string) {
  const start = before.lastIndexOf("#");
  return start >= 0 && (readHashtag(before.slice(start) + after, 0)?.to ?? 0) > before.length - start;
}
