/*
 * Shows the pinned notes and the others as two sortable groups within one drag context, and stores
 * the order after a drop. The new order is shown at once from local state, until the action has
 * ended and the notes from the parent count again. The groups, the next drop and the dragged copy
 * all read that same shown list.
 */
import {
  closestCenter,
  DndContext,
  type DragEndEvent,
  DragOverlay,
  KeyboardSensor,
  PointerSensor,
  useDndContext,
  useSensor,
  useSensors,
} from "@dnd-kit/core";
import { SortableContext, sortableKeyboardCoordinates, verticalListSortingStrategy } from "@dnd-kit/sortable";
import type { ThreadNote } from "common/webmail";
import { Pin } from "lucide-react";
import { type ReactNode, useState } from "react";
import { messages } from "../../../locales";
import { NOTE_CARD, NoteCard, NoteText } from "./NoteCard";
import { groupNotes, reorderNotes } from "./note-rules";
import type { NoteActions } from "./useNoteActions";

/**
 * The pointer has to move 8 pixels before a drag begins, so a plain click on the handle does not
 * start one.
 */
const BY_POINTER = { activationConstraint: { distance: 8 } };
const BY_KEYBOARD = { coordinateGetter: sortableKeyboardCoordinates };

/**
 * A component of its own because useDndContext must be called below DndContext. Without a drag no
 * id matches and the overlay is empty. ThreadNotesPanel looks for the `data-dragged` mark to leave
 * Escape to the drag.
 */
function DraggedNote({ notes }: { notes: ThreadNote[] }) {
  const { active } = useDndContext();
  const note = notes.find(({ id }) => id === active?.id);
  return (
    <DragOverlay>
      {note && (
        <div data-dragged className={`${NOTE_CARD} shadow-floating`}>
          <NoteText note={note} />
        </div>
      )}
    </DragOverlay>
  );
}

interface SortableNotesProps {
  notes: ThreadNote[];
  search: string;
  actions: NoteActions;
  onEdit(note: ThreadNote): void;
}

export function SortableNotes({ notes, search, actions, onEdit }: SortableNotesProps) {
  const sensors = useSensors(useSensor(PointerSensor, BY_POINTER), useSensor(KeyboardSensor, BY_KEYBOARD));
  // A dropped note stays where it was put while its place is being stored.
  const [dropped, setDropped] = useState<ThreadNote[]>();
  // While a drop is being stored, changes arriving in `notes` stay hidden behind it.
  const shown = dropped ?? notes;
  const { pinned, others } = groupNotes(shown, search);

  async function drop({ active, over }: DragEndEvent) {
    // Gets the whole list and not just the search results, so that notes hidden by the search are
    // renumbered too. Dropped over nothing, `over` is null and the result is undefined.
    const ordered = reorderNotes(shown, active.id, over?.id);
    if (!ordered) return;
    setDropped(ordered);
    // Resolves after a failure too, so a refused order gives way to the parent's notes again.
    await actions.reorder(ordered);
    // A second drop during the first save has put another array here. Comparing identity keeps the
    // end of the first save from clearing the second.
    setDropped((latest) => (latest === ordered ? undefined : latest));
  }

  // An empty group renders nothing, not even its heading. The others get a heading only where
  // there are pinned notes to set them apart from.
  const group = (members: ThreadNote[], heading: ReactNode) =>
    members.length > 0 && (
      <SortableContext items={members} strategy={verticalListSortingStrategy}>
        {heading && <h3 className="flex items-center gap-1 text-faint text-xs">{heading}</h3>}
        <ul className="space-y-2">
          {members.map((note) => (
            <NoteCard key={note.id} note={note} actions={actions} onEdit={onEdit} />
          ))}
        </ul>
      </SortableContext>
    );

  return (
    <DndContext sensors={sensors} collisionDetection={closestCenter} onDragEnd={drop}>
      {group(
        pinned,
        <>
          <Pin className="size-3" />
          {messages["common.notes.pinnedNotes"]()}
        </>,
      )}
      {group(others, pinned.length > 0 && messages["common.notes.otherNotes"]())}
      <DraggedNote notes={shown} />
    </DndContext>
  );
}
