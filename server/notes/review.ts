import type { QuickNote } from "common/notes";
import { format, subMonths } from "date-fns";
import { hasTag } from "./notes";

interface ReviewFilter {
  tag?: string;
  exclude_tag?: string;
  /** How far back the notes may lie; 0 for all time. */
  months: number;
  limit: number;
}

function shuffled<T>(items: T[]): T[] {
  const mixed = [...items];
  for (let last = mixed.length - 1; last > 0; last--) {
    const other = Math.floor(Math.random() * (last + 1));
    [mixed[last], mixed[other]] = [mixed[other] as T, mixed[last] as T];
  }
  return mixed;
}

/** Old notes by chance, other ones each time, and those written on this day in earlier years. */
export function reviewNotes(
  notes: QuickNote[],
  { tag, exclude_tag, months, limit }: ReviewFilter,
  now: Date,
  lastRandom?: number,
) {
  const wanted = notes.filter(
    (note) => (!tag || hasTag(note, tag)) && !(exclude_tag && hasTag(note, exclude_tag)),
  );
  const today = format(now, "yyyy-MM-dd");
  const since = months > 0 ? format(subMonths(now, months), "yyyy-MM-dd") : "";
  const recent = shuffled(wanted.filter(({ created_at }) => created_at >= since));
  const isOld = ({ created_at }: QuickNote) => created_at < today;
  return {
    // Today's notes are still fresh: they only fill up what is left.
    queue: [...recent.filter(isOld), ...recent.filter((note) => !isOld(note))].slice(0, limit),
    random: shuffled(recent).find(({ id }) => id !== lastRandom) ?? recent[0] ?? null,
    onThisDay: wanted
      .filter((note) => isOld(note) && note.created_at.slice(4, 10) === today.slice(4))
      .sort((a, b) => (a.created_at > b.created_at ? -1 : 1)),
  };
}
