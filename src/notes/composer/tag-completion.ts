/*
 * Offers known tags while a hashtag is being typed. The source finds the hashtag that ends at the
 * cursor, takes its text as the query and lets rankedTags choose and order the tags, which are
 * read anew on each request.
 */
import { autocompletion, type CompletionSource } from "@codemirror/autocomplete";
import { syntaxTree } from "@codemirror/language";
import { isHashtagStart, scanNoteHashtags } from "common/hashtags";

/** Tags that begin with the query first, then those with a segment that does, then the rest. */
function rankTagMatch(tag: string, query: string): number | undefined {
  // For "work", the tag "work/a" ranks 0, "home/work" 1 and "homework" 2. Only the first
  // occurrence counts.
  const at = tag.indexOf(query);
  if (at < 0) return undefined;
  if (at === 0) return 0;
  return tag[at - 1] === "/" ? 1 : 2;
}

function rankedTags(tags: readonly string[], query: string): string[] {
  const wanted = query.toLowerCase();
  return tags
    .map((tag) => ({ tag, rank: rankTagMatch(tag.toLowerCase(), wanted) ?? -1 }))
    .filter(({ rank }) => rank >= 0)
    .sort((a, b) => a.rank - b.rank)
    .map(({ tag }) => tag);
}

const tagCompletionSource =
  (tags: () => readonly string[]): CompletionSource =>
  ({ state, pos, explicit }) => {
    const line = state.doc.lineAt(pos);
    const column = pos - line.from;
    // A slash just typed is not yet part of the match, so a match ending right before it counts
    // too, and the query gets the slash back below.
    const match = scanNoteHashtags(line.text, 0, column).findLast(
      ({ to }) => to === column || (to === column - 1 && line.text[to] === "/"),
    );
    if (!match && !isHashtagStart(line.text, column - 1)) return null;

    const sign = line.from + (match?.from ?? column - 1);
    const mark = syntaxTree(state).resolveInner(sign, 1);
    // A sign that opens a line may be meant as a heading, so there the list comes only on explicit
    // request.
    const beginsHeading = mark.name === "HeaderMark" && !mark.prevSibling;
    if (beginsHeading && !explicit) return null;

    const query = match ? match.value + (match.to < column ? "/" : "") : "";
    const options = rankedTags(tags(), query).map((label) => ({ label, type: "keyword" }));
    // Replacing starts after the sign, which stays. Without filter: false the editor would filter
    // and sort the ranked list again.
    return options.length > 0 ? { from: sign + 1, options, filter: false } : null;
  };

export const tagCompletion = (tags: () => readonly string[]) =>
  autocompletion({
    override: [tagCompletionSource(tags)],
    icons: false,
    // Enter goes on writing until an arrow key has chosen a tag.
    selectOnOpen: false,
  });
