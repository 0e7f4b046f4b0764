import { THREAD_NOTE_COLORS, type ThreadNoteColor } from "common/webmail";
import { messages } from "../../../locales";
import { NOTE_CARD } from "./NoteCard";
import { NoteForm } from "./NoteForm";
import { ColorDot, ColorStripe, colorLabel } from "./note-colors";
import type { NoteActions } from "./useNoteActions";

export const NO_NEW_NOTE = { isOpen: false, text: "", color: "default" as ThreadNoteColor };

interface NewNoteProps {
  note: typeof NO_NEW_NOTE;
  onChange(note: typeof NO_NEW_NOTE): void;
  onAdd: NoteActions["add"];
}

export const NewNote = ({ note, onChange, onAdd }: NewNoteProps) => (
  <div className={`${NOTE_CARD} shrink-0 pr-2.5`}>
    <ColorStripe color={note.color} />
    <NoteForm
      label={messages["common.notes.addYourNote"]()}
      saveLabel={messages["common.notes.save"]()}
      text={note.text}
      onChange={(text) => onChange({ ...note, text })}
      onCancel={() => onChange({ ...NO_NEW_NOTE, color: note.color })}
      onSave={async (content) => {
        if (await onAdd(content, note.color)) onChange(NO_NEW_NOTE);
      }}
    >
      <div className="flex items-center text-muted text-xs">
        <span className="mr-1 shrink-0">{messages["common.notes.label"]()}</span>
        {THREAD_NOTE_COLORS.map((color) => (
          <button
            key={color}
            type="button"
            aria-label={colorLabel(color)}
            title={colorLabel(color)}
            aria-pressed={color === note.color}
            className="grid size-7 place-items-center rounded-full ring-offset-panel *:ring-accent *:ring-offset-2 *:ring-offset-panel hover:bg-hover aria-pressed:*:ring-2 max-md:h-11 max-md:flex-1"
            onClick={() => onChange({ ...note, color })}
          >
            <ColorDot color={color} />
          </button>
        ))}
      </div>
    </NoteForm>
  </div>
);
