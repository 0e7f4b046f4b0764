import { showSigns } from "@/core/markdown/escapes";
import { hideNoteText } from "../editor/markdown/hideNoteText";

export interface OutlineEntry {
  level: number;
  title: string;
  lineIndex: number;
  /** Such as 1.2.1. */
  number: string;
}

/** The headings of a note. A comment in fenced code is none: it would send every later entry to the wrong place. */
export function outlineOf(content: string, formatted: string): OutlineEntry[] {
  const entries: OutlineEntry[] = [];
  const levels: number[] = [];
  let counters: number[] = [];
  let fence: string | undefined;
  const headings = formatted.match(/<h[1-4][\s>].*?<\/h[1-4]>/gs)?.join("") ?? "";
  const marked = /^#.*[*~]/m.test(content) ? hideNoteText(content, headings) : content;
  marked.split("\n").forEach((line, lineIndex) => {
    if (fence) {
      if (line.startsWith(fence)) fence = undefined;
      return;
    }
    fence = /^`{3,}/.exec(line)?.[0];
    const [, marks, text = ""] = /^(#{1,4}) (.*\S)/.exec(line) ?? [];
    if (!marks) return;
    while ((levels.at(-1) ?? 0) >= marks.length) levels.pop();
    counters = [...counters.slice(0, levels.length), (counters[levels.length] ?? 0) + 1];
    levels.push(marks.length);
    entries.push({
      level: marks.length,
      title: showSigns(text.replace(/\\([*~])|[*~_`]/g, "$1")).trim(),
      lineIndex,
      number: counters.join("."),
    });
  });
  return entries;
}
