/*
 * The rules for ordering, grouping, searching and dating notes, along with their colours.
 * Reordering builds on the same grouping as the display, so positions mean the same in both.
 */
import type { ThreadNote, ThreadNoteColor } from "common/webmail";
import { formatListDate } from "../../../core/text/dates";

/** The stripe of each colour. */
export const noteColors: Record<ThreadNoteColor, string | undefined> = {
  default: undefined,
  red: "rgb(239, 68, 68)",
  orange: "rgb(249, 115, 22)",
  yellow: "rgb(245, 158, 11)",
  green: "rgb(34, 197, 94)",
  blue: "rgb(59, 130, 246)",
  purple: "rgb(168, 85, 247)",
  pink: "rgb(236, 72, 153)",
};

/**
 * Sorts a copy, which leaves the array held by the query cache as it is.
 */
const sortThreadNotes = (notes: ThreadNote[]) => notes.toSorted((one, other) => one.order - other.order);

/**
 * An empty search matches every note, and filtering keeps the sorted order within both groups.
 */
export function groupNotes(notes: ThreadNote[], search = "") {
  const found = sortThreadNotes(notes).filter(({ content }) =>
    content.toLowerCase().includes(search.toLowerCase()),
  );
  return {
    pinned: found.filter(({ isPinned }) => isPinned),
    others: found.filter(({ isPinned }) => !isPinned),
  };
}

/** The whole list, renumbered, with one note in the place of another. Nothing where the move would leave its group. */
export function reorderNotes(notes: ThreadNote[], movedId: unknown, targetId: unknown) {
  const { pinned, others } = groupNotes(notes);
  const shown = [...pinned, ...others];
  const [moved, target] = [movedId, targetId].map((wanted) => shown.find(({ id }) => id === wanted));
  if (!moved || !target || moved === target || moved.isPinned !== target.isPinned) return undefined;
  // The target's index is taken before the moved note is out, so a note lands after its target
  // going down and before it going up. In a, b, c, moving a onto c gives b, c, a; moving c onto a
  // gives c, a, b.
  return shown
    .filter((note) => note !== moved)
    .toSpliced(shown.indexOf(target), 0, moved)
    .map((note, order) => ({ ...note, order }));
}

/**
 * Longest first, since the first unit that fits is taken.
 */
const UNITS = [
  ["day", 86_400],
  ["hour", 3600],
  ["minute", 60],
] as const;

/**
 * 5400 seconds give "1 hour ago", as the count is rounded down. From seven days on it is a date,
 * and under a minute, or with a date in the future, "just now".
 */
export function formatRelativeTime(date: string, now = Date.now()) {
  const seconds = (now - new Date(date).getTime()) / 1000;
  if (seconds >= 7 * 86_400) return formatListDate(new Date(date));
  const [unit, length] = UNITS.find(([, length]) => seconds >= length) ?? [];
  if (!length) return "just now";
  const count = Math.floor(seconds / length);
  return `${count} ${unit}${count > 1 ? "s" : ""} ago`;
}
