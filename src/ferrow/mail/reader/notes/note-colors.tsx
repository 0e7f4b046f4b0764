/*
 * Shows a note's colour as a name, a dot or a stripe, with the values from noteColors.
 */
import type { ThreadNoteColor } from "common/webmail";
import { messages } from "../../../locales";
import { noteColors } from "./note-rules";

export const colorLabel = (color: ThreadNoteColor) => messages[`common.notes.colors.${color}`]();

/**
 * The default colour has no value, so the inline style is left out and only the border from the
 * class remains.
 */
export const ColorDot = ({ color }: { color: ThreadNoteColor }) => (
  <span
    className="block size-3.5 rounded-full border border-line-strong"
    style={{ backgroundColor: noteColors[color], borderColor: noteColors[color] }}
  />
);

/** Down the left edge of a card. */
export const ColorStripe = ({ color }: { color: ThreadNoteColor }) => (
  <span className="absolute inset-y-0 left-0 w-1" style={{ backgroundColor: noteColors[color] }} />
);
