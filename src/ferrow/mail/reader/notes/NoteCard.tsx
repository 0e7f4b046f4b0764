/*
 * Draws a stored note as a sortable list item with its text, age, drag handle and menu. The card
 * registers under the note's id with the sortable context around it, and only the handle starts a
 * drag. The menu passes changes to the shared actions, while editing goes up to the parent, which
 * has the form. The card's classes and its text are exported, so that the copy under the pointer
 * during a drag matches the card.
 */
import { useSortable } from "@dnd-kit/sortable";
import { CSS } from "@dnd-kit/utilities";
import { THREAD_NOTE_COLORS, type ThreadNote, type ThreadNoteColor } from "common/webmail";
import {
  Clock,
  Copy,
  EllipsisVertical,
  GripVertical,
  Palette,
  Pencil,
  Pin,
  PinOff,
  Trash2,
} from "lucide-react";
import { classes } from "@/core/ui/classes";
import { IconButton } from "../../../core/kit/Button";
import { DropdownMenu, useAfterMenu } from "../../../core/kit/menus";
import { messages } from "../../../locales";
import { ColorDot, ColorStripe, colorLabel } from "./note-colors";
import { formatRelativeTime } from "./note-rules";
import type { NoteActions } from "./useNoteActions";

/**
 * `relative` makes the card the anchor of the absolute ColorStripe, and `overflow-hidden` clips
 * the stripe to the rounded corners.
 */
export const NOTE_CARD = "relative overflow-hidden rounded-lg border border-line bg-panel py-2 pr-1 pl-3.5";

/**
 * Its stripe is placed against the nearest positioned ancestor, so it belongs inside an element
 * with NOTE_CARD. The age is worked out while rendering and moves on only with the next render.
 */
export const NoteText = ({ note }: { note: ThreadNote }) => (
  <div className="min-w-0 flex-1">
    <ColorStripe color={note.color} />
    <p className="wrap-anywhere whitespace-pre-wrap text-sm">{note.content}</p>
    <p className="mt-1 flex items-center gap-1 text-faint text-xs">
      <Clock className="size-3" />
      {formatRelativeTime(note.createdAt)}
    </p>
  </div>
);

interface NoteCardProps {
  note: ThreadNote;
  actions: NoteActions;
  onEdit(note: ThreadNote): void;
}

/**
 * The radio group hands back a plain string; the cast to a colour holds because its items take
 * their values from THREAD_NOTE_COLORS. Deleting happens at once, without a question.
 */
function NoteMenu({ note, actions, onEdit }: NoteCardProps) {
  // The two belong together: one goes to the menu's content, the other wraps the edit entry.
  // Editing needs this because its form takes the focus when it mounts, while a closing menu would
  // give the focus back to its trigger.
  const { afterMenu, onCloseAutoFocus } = useAfterMenu();
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <IconButton label="More" className="h-7">
          <EllipsisVertical />
        </IconButton>
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="end" onCloseAutoFocus={onCloseAutoFocus}>
        <DropdownMenu.Item onSelect={() => afterMenu(() => onEdit(note))}>
          <Pencil />
          {messages["common.notes.actions.edit"]()}
        </DropdownMenu.Item>
        <DropdownMenu.Item onSelect={() => actions.copy(note)}>
          <Copy />
          {messages["common.notes.actions.copy"]()}
        </DropdownMenu.Item>
        <DropdownMenu.Item onSelect={() => actions.togglePin(note)}>
          {note.isPinned ? <PinOff /> : <Pin />}
          {messages[note.isPinned ? "common.notes.actions.unpin" : "common.notes.actions.pin"]()}
        </DropdownMenu.Item>
        <DropdownMenu.Sub>
          <DropdownMenu.SubTrigger>
            <Palette />
            {messages["common.notes.actions.changeColor"]()}
          </DropdownMenu.SubTrigger>
          <DropdownMenu.SubContent className="min-w-32">
            <DropdownMenu.RadioGroup
              value={note.color}
              onValueChange={(color) => actions.recolor(note.id, color as ThreadNoteColor)}
            >
              {THREAD_NOTE_COLORS.map((color) => (
                <DropdownMenu.RadioItem key={color} value={color}>
                  <ColorDot color={color} />
                  {colorLabel(color)}
                </DropdownMenu.RadioItem>
              ))}
            </DropdownMenu.RadioGroup>
          </DropdownMenu.SubContent>
        </DropdownMenu.Sub>
        <DropdownMenu.Separator />
        <DropdownMenu.Item className="text-danger" onSelect={() => actions.remove(note.id)}>
          <Trash2 />
          {messages["common.notes.actions.delete"]()}
        </DropdownMenu.Item>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}

/**
 * Passes its props on unchanged to the menu, so both work on the same note and actions.
 */
export function NoteCard(props: NoteCardProps) {
  const { note } = props;
  // The id has to be the one that SortableContext gets in its items, or the card would not take
  // part in the sorting.
  const sortable = useSortable({ id: note.id });
  // The list item is what moves, but the activator ref, attributes and listeners sit on the
  // handle, which leaves the text selectable and the menu clickable. CSS.Translate leaves out the
  // scale, so cards of different heights are not stretched. `touch-none` keeps the browser from
  // scrolling when a finger drags the handle. The card itself stays faded in the list while the
  // overlay shows the copy.
  return (
    <li
      ref={sortable.setNodeRef}
      style={{ transform: CSS.Translate.toString(sortable.transform), transition: sortable.transition }}
      className={classes(
        NOTE_CARD,
        "group flex items-start",
        note.isPinned && "ring-1 ring-amber-400/70",
        sortable.isDragging && "opacity-40",
      )}
    >
      <NoteText note={note} />
      <div className="-mt-1 flex transition-opacity group-focus-within:opacity-100 group-hover:opacity-100 md:opacity-50">
        <IconButton
          label="Reorder"
          ref={sortable.setActivatorNodeRef}
          className="h-7 cursor-grab touch-none"
          {...sortable.attributes}
          {...sortable.listeners}
        >
          <GripVertical />
        </IconButton>
        <NoteMenu {...props} />
      </div>
    </li>
  );
}
