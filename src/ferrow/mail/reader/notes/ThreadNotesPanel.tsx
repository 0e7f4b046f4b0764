/*
 * The dialog with a thread's notes: search, sortable list, a form for a new note and one for
 * editing a stored note. Stored notes come from the query, unsaved text from useUnsavedNotes, and
 * changes go through useNoteActions, which fetches the list again. The panel stays mounted while
 * closed and renders nothing then, so its hooks must come before that return. For an edit, the own
 * text is compared with the stored one to notice typing, deletion and changes made elsewhere.
 */
import type { ThreadNote } from "common/webmail";
import { Plus, StickyNote, X } from "lucide-react";
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { isComposing } from "@/core/ui/composition";
import { isForeign } from "../../../core/data/changed-elsewhere";
import { useThreadNotes } from "../../../core/data/thread";
import { Button, IconButton } from "../../../core/kit/Button";
import { ChangedElsewhere } from "../../../core/kit/ChangedElsewhere";
import { Input } from "../../../core/kit/controls";
import { Badge, ScrollArea } from "../../../core/kit/display";
import { Failed } from "../../../core/kit/states";
import { messages } from "../../../locales";
import { NewNote } from "./NewNote";
import { mayGiveUpNote, NoteForm } from "./NoteForm";
import { groupNotes } from "./note-rules";
import { SortableNotes } from "./SortableNotes";
import { useNoteActions } from "./useNoteActions";
import { useUnsavedNotes } from "./useUnsavedNotes";

const NoNotes = () => (
  <div className="flex flex-col items-center gap-1 pt-4 pb-2 text-center">
    <StickyNote className="mb-1 size-8 stroke-1 text-faint" />
    <p className="font-medium">{messages["common.notes.empty"]()}</p>
    <p className="text-muted text-sm">{messages["common.notes.emptyDescription"]()}</p>
  </div>
);

const NoMatch = ({ query, onClear }: { query: string; onClear(): void }) => (
  <div className="wrap-anywhere py-4 text-center text-muted text-sm">
    <p>{messages["common.notes.noMatchingNotes"]({ query })}</p>
    <Button variant="link" size="xs" onClick={onClear}>
      {messages["common.notes.clearSearch"]()}
    </Button>
  </div>
);

interface ThreadNotesPanelProps {
  threadId: string;
  isOpen: boolean;
  onClose(): void;
}

/** Keeps what was typed while it is closed. */
export function ThreadNotesPanel({ threadId, isOpen, onClose }: ThreadNotesPanelProps) {
  const { data, isError, refetch } = useThreadNotes(threadId);
  const actions = useNoteActions(threadId);
  const [typedSearch, setSearch] = useState("");
  // `edited` has the id of the note, its text once something was typed, and in `known` the stored
  // texts that a save may replace.
  const { newNote, setNewNote, edited, setEdited } = useUnsavedNotes(threadId);
  // Empty both while loading and when there are no notes; where the difference matters, `data` is
  // checked as well.
  const notes = data?.notes ?? [];
  // Undefined when nothing is being edited, and also when the edited note is not in the list, as
  // after a deletion elsewhere.
  const storedText = notes.find(({ id }) => id === edited?.id)?.content;
  // An untouched edit follows the stored text, so a change from another device simply appears in
  // the form. With neither text, the form is not shown.
  const editedText = edited?.content ?? storedText;
  const panel = useRef<HTMLDivElement>(null);

  useEffect(() => {
    // Effects of children run first, so a form that has just focused its field keeps the focus.
    if (isOpen && !panel.current?.contains(document.activeElement)) panel.current?.focus();
  }, [isOpen]);
  // A form or a note that goes takes the focus with it, and the next Escape would close the mail.
  // biome-ignore lint/correctness/useExhaustiveDependencies: these are what can go
  useEffect(() => {
    // Browsers fall back to the body when the focused element is removed. While the panel is
    // closed the ref is null and nothing happens.
    if (document.activeElement === document.body) panel.current?.focus();
  }, [newNote.isOpen, edited?.id, notes.length]);

  if (!isOpen) return null;
  // The search field is shown only with notes, so without any a leftover query must not count, or
  // it would report no match with no field to clear.
  const search = notes.length > 0 ? typedSearch : "";
  const { pinned, others } = groupNotes(notes, search);

  function startEditing({ id }: ThreadNote) {
    // Choosing the same note again must not throw away what was typed.
    if (id === edited?.id) return;
    // Both texts are undefined when nothing is being edited, so the first edit starts without a
    // question. Setting only the id drops the former text and its known texts.
    if (editedText === storedText || mayGiveUpNote()) setEdited({ id });
  }

  // The form passes the trimmed text, while `edited` keeps it as typed; this `edited` stays the
  // one of the render in which the save began.
  async function saveEdited(content: string) {
    if (!edited) return;
    // The sent text counts as known before the call, or the list fetched afterwards would make it
    // look like somebody else's change. Known ["a"] and a save of "b" give ["a", "b"], while the
    // call below still sends ["a"] as what it may replace.
    setEdited({ ...edited, known: [...(edited.known ?? []), content] });
    // Deleted elsewhere meanwhile, it is made anew.
    const isGone = data && storedText === undefined;
    // The new note takes the old id as its key and the default colour, as the old note is no
    // longer there to copy from. A failed call gives no id, and the form stays open with its text.
    const id = isGone
      ? (await actions.add(content, "default", edited.id))?.note.id
      : (await actions.edit(edited.id, { content }, edited.known)) && edited.id;
    // Closes the form if nothing was typed since sending. Otherwise the newer text stays, tied to
    // the returned id, which matters when the note was made anew.
    if (id) setEdited((now) => (now?.content === edited.content ? undefined : now && { ...now, id }));
  }

  function closeOnEscape(event: KeyboardEvent) {
    // A menu, a drag or an input method takes the key first.
    const isDragging = event.currentTarget.querySelector("[data-dragged]");
    // The mark is set by DraggedNote for as long as a drag lasts.
    if (event.key !== "Escape" || event.defaultPrevented || isDragging || isComposing(event)) return;
    // Tells handlers further out that the key is used up, by the same sign that this one heeds
    // from the menus.
    event.preventDefault();
    onClose();
  }

  // The edit form lies below the scroll area and so stays in view, and its key mounts it afresh
  // for each note. The first typing records the stored text as known: from "a", typing "ab" gives
  // known ["a"], and later typing keeps that, because `...edited` comes after it. If the stored
  // text then turns foreign, keeping one's own makes it the known text, so that the next save may
  // replace it; taking theirs drops the typed text.
  return (
    <div
      ref={panel}
      role="dialog"
      tabIndex={-1}
      aria-label={messages["common.notes.title"]()}
      onKeyDown={closeOnEscape}
      className="z-30 flex flex-col border border-line bg-raised shadow-floating outline-none max-sm:fixed max-sm:inset-0 max-sm:top-20 max-sm:rounded-t-xl sm:absolute sm:top-full sm:right-3 sm:mt-1 sm:max-h-[min(80dvh,100dvh-7rem)] sm:w-87.5 sm:max-w-[calc(100%-24px)] sm:rounded-lg"
    >
      <header className="flex h-12 shrink-0 items-center gap-2 border-line border-b pr-2 pl-3">
        <StickyNote className="size-4 text-muted" />
        <h2 className="font-semibold">{messages["common.notes.title"]()}</h2>
        {notes.length > 0 && <Badge variant="outline">{notes.length}</Badge>}
        <IconButton label={messages["common.actions.close"]()} className="ml-auto" onClick={onClose}>
          <X />
        </IconButton>
      </header>
      {notes.length > 0 && (
        <div className="px-3 pt-3">
          <Input
            aria-label={messages["common.notes.search"]()}
            placeholder={messages["common.notes.search"]()}
            value={search}
            className="md:h-8"
            onChange={({ target }) => setSearch(target.value)}
          />
        </div>
      )}
      <ScrollArea className="flex flex-1 flex-col gap-2 p-3">
        {!data && isError && (
          <Failed onRetry={refetch}>{messages["common.notes.errors.failedToLoadNotes"]()}</Failed>
        )}
        {data && notes.length === 0 && !newNote.isOpen && <NoNotes />}
        {search && pinned.length + others.length === 0 && (
          <NoMatch query={search} onClear={() => setSearch("")} />
        )}
        <SortableNotes notes={notes} search={search} actions={actions} onEdit={startEditing} />
        {newNote.isOpen ? (
          <NewNote note={newNote} notes={notes} onChange={setNewNote} actions={actions} />
        ) : (
          <Button variant="outline" size="xs" onClick={() => setNewNote({ ...newNote, isOpen: true })}>
            <Plus />
            {messages["common.notes.addNote"]()}
          </Button>
        )}
      </ScrollArea>
      {edited && editedText !== undefined && (
        <div className="border-line border-t p-3">
          <p className="mb-1.5 text-muted text-xs">{messages["common.notes.editNote"]()}:</p>
          <NoteForm
            key={edited.id}
            label={messages["common.notes.editNote"]()}
            saveLabel={messages["common.actions.saveChanges"]()}
            text={editedText}
            isTyped={editedText !== storedText}
            onChange={(content) =>
              setEdited({ known: storedText === undefined ? undefined : [storedText], ...edited, content })
            }
            onCancel={() => setEdited(undefined)}
            onSave={saveEdited}
          >
            {storedText !== undefined && isForeign(storedText, editedText.trim(), edited.known) && (
              <ChangedElsewhere
                theirs={storedText}
                onKeepOwn={() => setEdited({ ...edited, known: [storedText] })}
                onTakeTheirs={() => setEdited({ id: edited.id })}
              />
            )}
          </NoteForm>
        </div>
      )}
    </div>
  );
}
