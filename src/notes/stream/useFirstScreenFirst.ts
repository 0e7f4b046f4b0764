import type { QuickNote } from "common/notes";
import { startTransition, useEffect, useState } from "react";
import { afterPaint } from "@/core/afterPaint";

/** So many of the shortest cards fill a window. */
const FIRST_SCREEN = 12;

/** The notes to draw now. New ones below the first screen follow after the paint; what is drawn already stays. */
export function useFirstScreenFirst(notes: QuickNote[]): QuickNote[] {
  const [settled, setSettled] = useState<QuickNote[]>([]);
  useEffect(() => afterPaint(() => startTransition(() => setSettled(notes))), [notes]);
  if (settled === notes) return notes;
  const drawn = new Set(settled.map(({ id }) => id));
  return notes.filter(({ id }, index) => index < FIRST_SCREEN || drawn.has(id));
}
