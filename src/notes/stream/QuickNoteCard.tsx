/*
 * Draws one note with its time, its pin, a menu button and its text, cut short when it is long.
 * Whether it is unfolded lives in the store under the note's id, whether its menu is open only in
 * the card. The menu is mounted just while it is open, placed against the button.
 */
import type { QuickNote } from "common/notes";
import { Ellipsis, Pin } from "lucide-react";
import { memo, useRef, useState } from "react";
import { classes, IconButton } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import { CardMenu } from "./CardMenu";
import { isLongNote, shortNoteTime } from "./note-facts";
import { OpenableNote } from "./OpenableNote";

interface QuickNoteCardProps {
  /**
   * Compared by identity because of memo: a note changed in place would not be drawn again, so a
   * change has to arrive as a new object.
   */
  note: QuickNote;
  /** "yyyy-MM-dd" */
  today: string;
}

/** One note of the stream. */
export const QuickNoteCard = memo(function QuickNoteCard({ note, today }: QuickNoteCardProps) {
  const { id, content, created_at, pinned } = note;
  const store = useNotesStore();
  // Picks a single boolean, so the card depends on its own id and not on the whole set.
  const isExpanded = useNotes((state) => state.expandedNotes.has(id));
  const [menuOpen, setMenuOpen] = useState(false);
  const menuButton = useRef<HTMLButtonElement>(null);
  // Long means more than 360 characters or more than nine lines, so ten short lines already get
  // the button that unfolds.
  const isLong = isLongNote(content);
  // The cut is a matter of style alone: the whole text is rendered and its lower part is clipped
  // and faded.
  const isCut = isLong && !isExpanded;

  return (
    <article className="group relative py-4">
      <div className="mb-1 flex h-5 items-center gap-1.5 text-faint text-xs">
        {pinned && <Pin size={12} aria-label="已置顶" className="text-accent" />}
        <span className="tabular-nums">{shortNoteTime(created_at, today)}</span>
        <IconButton
          ref={menuButton}
          label="随手记更多操作"
          size="sm"
          aria-haspopup="menu"
          aria-expanded={menuOpen}
          className={classes(
            "-mr-1 max-md:-mr-3 ml-auto transition-opacity pointer-fine:opacity-0 group-hover:opacity-100 group-focus-within:opacity-100",
            menuOpen && "opacity-100",
          )}
          onClick={() => setMenuOpen(!menuOpen)}
        >
          <Ellipsis size={16} />
        </IconButton>
      </div>
      <OpenableNote note={note} className={isCut ? "max-h-52 overflow-hidden mask-b-from-75%" : undefined} />
      {isLong && (
        <button
          type="button"
          aria-expanded={isExpanded}
          onClick={() => store.toggleExpanded(id)}
          className="mt-1 rounded-sm text-accent text-sm hover:underline max-md:h-11"
        >
          {isExpanded ? "收起" : "展开全文"}
        </button>
      )}
      {menuOpen && <CardMenu note={note} anchor={menuButton} onClose={() => setMenuOpen(false)} />}
    </article>
  );
});
