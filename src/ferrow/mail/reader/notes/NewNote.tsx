/*
 * The form for a note that is not stored yet. Its whole state is an UnsavedNote held by the parent
 * and changed through onChange. Saving adds a note, or edits the one that an earlier save has
 * already stored, and then either resets the form or ties what was typed meanwhile to the stored
 * note.
 */
import { newId } from "common/new-id";
import { THREAD_NOTE_COLORS, type ThreadNote } from "common/webmail";
import type { SetStateAction } from "react";
import { isSameJson } from "@/core/keep-known";
import { messages } from "../../../locales";
import { NOTE_CARD } from "./NoteCard";
import { NoteForm } from "./NoteForm";
import { ColorDot, ColorStripe, colorLabel } from "./note-colors";
import type { NoteActions } from "./useNoteActions";
import { NO_NEW_NOTE, type UnsavedNote } from "./useUnsavedNotes";

interface NewNoteProps {
  note: UnsavedNote;
  /** Those of the thread. */
  notes: ThreadNote[];
  /**
   * Takes an updater as well, so that changes made during a save build on the latest note and not
   * on the one rendered.
   */
  onChange(next: SetStateAction<UnsavedNote>): void;
  actions: NoteActions;
}

export function NewNote({ note, notes, onChange, actions }: NewNoteProps) {
  // A note without a key gets a fresh one, which save puts into the state. A second try after a
  // failure therefore sends the same key again.
  const { text, color, stored, key = newId() } = note;

  async function save(content: string) {
    // The state as it was sent, compared afterwards with the current one to find out whether
    // anything was typed or recoloured during the save.
    const sent = { ...note, key };
    onChange((now) => ({ ...now, key }));
    // Deleted or changed elsewhere, it is left alone, and this becomes another.
    const known = notes.find(({ id, content }) => id === stored?.id && content === stored.content);
    // Both actions resolve with undefined on failure, so `id` is then falsy and the form keeps its
    // text. The edit names the known content as the only text it may replace.
    const id = known
      ? (await actions.edit(known.id, { content, color }, [known.content])) && known.id
      : (await actions.add(content, color, key))?.note.id;
    // What was typed during the save belongs to the same note.
    if (id) onChange((now) => (isSameJson(now, sent) ? NO_NEW_NOTE : { ...now, stored: { id, content } }));
  }

  return (
    <div className={`${NOTE_CARD} shrink-0 pr-2.5`}>
      <ColorStripe color={color} />
      <NoteForm
        label={messages["common.notes.addYourNote"]()}
        saveLabel={messages["common.notes.save"]()}
        text={text}
        isTyped={text.trim() !== ""}
        onChange={(text) => onChange((now) => ({ ...now, text }))}
        onCancel={() => onChange({ ...NO_NEW_NOTE, color })}
        onSave={save}
      >
        <div className="flex items-center text-muted text-xs">
          <span className="mr-1 shrink-0">{messages["common.notes.label"]()}</span>
          {THREAD_NOTE_COLORS.map((choice) => (
            <button
              key={choice}
              type="button"
              aria-label={colorLabel(choice)}
              title={colorLabel(choice)}
              aria-pressed={choice === color}
              className="grid size-7 place-items-center rounded-full ring-offset-panel *:ring-accent *:ring-offset-2 *:ring-offset-panel hover:bg-hover aria-pressed:*:ring-2 max-md:h-11 max-md:flex-1"
              onClick={() => onChange((now) => ({ ...now, color: choice }))}
            >
              <ColorDot color={choice} />
            </button>
          ))}
        </div>
      </NoteForm>
    </div>
  );
}
