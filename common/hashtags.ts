/**
 * Hashtags in the text of quick notes: "#" and segments joined by "/", such as "#读书/小说". What Markdown makes of the
 * text around them is the business of note-tags.ts, which brings a parser with it.
 */
export interface HashtagMatch {
  /** Offset of the "#". */
  from: number;
  to: number;
  /** The path without the "#", as written. */
  value: string;
}

const IGNORABLE = /\p{Default_Ignorable_Code_Point}/uy;
const IGNORABLES_AND_MARKS = /[\p{Default_Ignorable_Code_Point}\p{M}]+/uy;
const WORD = /(?!\p{Default_Ignorable_Code_Point})[\p{Alphabetic}\p{M}\p{Nd}\p{Pc}]/uy;
const WORD_START = /(?![\p{Default_Ignorable_Code_Point}\p{M}])[\p{Alphabetic}\p{Nd}\p{Pc}]/uy;
const JOINER = /[-+&]/y;
const APOSTROPHE = /['’]/y;
/** Cheap to ask, unlike the next one. */
const MAY_START_EMOJI = /[0-9#*]\uFE0F|[^\P{Emoji}0-9#*]/uy;
/** An emoji, or a part of a joined one. */
const PICTURE = String.raw`(?!\p{RI})(?:\p{Emoji_Modifier_Base}\p{Emoji_Modifier}|\p{Emoji_Presentation}|[^\P{Emoji}0-9#*]\uFE0F)`;
const EMOJI = emojiPattern();

function emojiPattern() {
  try {
    // biome-ignore lint/complexity/useRegexLiterals: the build refuses this flag in a literal
    return new RegExp("\\p{RGI_Emoji}", "vy");
  } catch {
    // Chrome before 112 and Safari before 17 do not know the flag. This finds the same emojis.
    const joined = String.raw`${PICTURE}(?:\u200D${PICTURE}|[\u{E0020}-\u{E007F}]+)*`;
    return new RegExp(String.raw`[0-9#*]\uFE0F\u20E3|\p{RI}{2}|${joined}`, "uy");
  }
}

function read(pattern: RegExp, text: string, at: number): string {
  pattern.lastIndex = at;
  return pattern.exec(text)?.[0] ?? "";
}

const matchEmojiSequence = (text: string, at: number) =>
  read(MAY_START_EMOJI, text, at) && read(EMOJI, text, at);

function readHashtagSegment(text: string, start: number) {
  let at = start + read(IGNORABLES_AND_MARKS, text, start).length;
  const emoji = matchEmojiSequence(text, at);
  const word = emoji ? "" : read(WORD_START, text, at);
  let value = emoji || word || read(JOINER, text, at);
  if (!value) return undefined;
  at += value.length;

  let afterWord = word !== "";
  for (;;) {
    const emoji = matchEmojiSequence(text, at);
    const ignored = emoji ? "" : read(IGNORABLE, text, at);
    if (ignored) {
      at += ignored.length;
      afterWord = false;
      continue;
    }
    const apostrophe = afterWord ? read(APOSTROPHE, text, at) : "";
    const inside = apostrophe && !matchEmojiSequence(text, at + 1) && read(WORD_START, text, at + 1);
    const word = emoji || inside ? "" : read(WORD, text, at);
    const piece = emoji || (inside ? apostrophe : word || read(JOINER, text, at));
    if (!piece) return { end: at, value };
    value += piece;
    at += piece.length;
    afterWord = word !== "";
  }
}

const until = (text: string, end: number) => (end < text.length ? text.slice(0, end) : text);

/** Whether a tag may begin here: a "#" that is not the beginning of the emoji "#️⃣". */
export const isHashtagStart = (text: string, at: number, end = text.length) =>
  at >= 0 && at < end && text[at] === "#" && !matchEmojiSequence(until(text, end), at);

/** The hashtag whose "#" stands at `at`. */
export function readHashtag(text: string, at: number, end = text.length): HashtagMatch | undefined {
  if (!isHashtagStart(text, at, end)) return undefined;
  const range = until(text, end);
  let segment = readHashtagSegment(range, at + 1);
  if (!segment) return undefined;
  const match = { from: at, to: segment.end, value: segment.value };
  while (range[match.to] === "/") {
    segment = readHashtagSegment(range, match.to + 1);
    if (!segment) break;
    match.to = segment.end;
    match.value += `/${segment.value}`;
  }
  return match;
}

/** Every hashtag in a stretch of text, whatever stands before its "#". */
export function scanNoteHashtags(text: string, from = 0, to = text.length): HashtagMatch[] {
  const range = until(text, to);
  const matches: HashtagMatch[] = [];
  let at = range.indexOf("#", from);
  while (at >= 0) {
    const match = readHashtag(range, at);
    if (match) matches.push(match);
    at = range.indexOf("#", match?.to ?? at + 1);
  }
  return matches;
}
