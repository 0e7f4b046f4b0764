import { isValid, parseISO } from "date-fns";
import { formatPastTime, formatTimestamp } from "@/core/format/dates";

/** Longer notes show their beginning in the stream. */
export const isLongNote = (content: string) => content.length > 360 || content.split("\n").length > 9;

/** The characters that a reader reads: no images, addresses, marks and blanks. */
export const countNoteChars = (content: string) =>
  content
    .replace(/!\[[^\]]*\]\([^)]*\)/g, "")
    .replace(/\[([^\]]*)\]\([^)]*\)/g, "$1")
    .replace(/[[\]#*_~>`\s-]/g, "").length;

export const readingMinutes = (content: string) => Math.max(1, Math.ceil(countNoteChars(content) / 400));

/** "yyyy-MM-dd HH:mm", or the text itself when it is no time. */
export function formatNoteTime(text: string) {
  const time = parseISO(text.replace(" ", "T"));
  return isValid(time) ? formatTimestamp(time) : text;
}

/** For the eye that runs down the stream: "今天 09:41", "3月5日 18:20", "2024年3月5日". */
export function shortNoteTime(text: string, today: string) {
  const time = parseISO(text.replace(" ", "T"));
  return isValid(time) ? formatPastTime(time, parseISO(today)) : text;
}
