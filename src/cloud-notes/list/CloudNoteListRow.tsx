/*
 * Draws one note of the list: title, time, notebook, tags and the buttons that fit its state. What
 * the row shows beyond the note itself, such as whether it is open or in conflict, comes from the
 * store, and clicks go back there as calls. In the trash the row can be neither opened nor
 * dragged, and offers to restore the note instead of marking or trashing it.
 */
import type { CloudNote } from "common/cloud-notes";
import { CalendarDays, Star, Trash2 } from "lucide-react";
import { type MouseEvent, memo } from "react";
import { Button, classes, IconButton } from "@/core/ui";
import { NOTE_DRAG_TYPE } from "../notebooks/dragging";
import { noteTime } from "../noteTime";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";
import type { CloudNotesState } from "../state/state";
import { CloudNoteMatchHighlight } from "./CloudNoteMatchHighlight";

/**
 * In pixels. The row sets it as its own height and NoteRows passes the same value to RowsInView,
 * so a row that grew with its content would no longer fit the list's reckoning.
 */
export const ROW_HEIGHT = 60;
/** Without a pointer that can hover they are always there. */
// Tab drops the focus if its target is undisplayed for an instant, so any focus in the row keeps them displayed.
const ON_HOVER = "sm:pointer-fine:not-group-hover:not-group-focus-within:hidden";
/** Beside a star that is always there: it must not move away from under the pointer. */
const ON_HOVER_IN_PLACE = "sm:pointer-fine:not-group-hover:not-group-focus-within:invisible";

/**
 * A notebook without a group gives its bare name, as neither null nor undefined matches a group's
 * id. Notebook "周报" in group "工作" gives "工作 / 周报".
 */
function notebookPath({ notebookList, groupList }: CloudNotesState, name: string) {
  const groupId = notebookList.find((notebook) => notebook.name === name)?.group_id;
  const group = groupList.find(({ id }) => id === groupId);
  return group ? `${group.name} / ${name}` : name;
}

/**
 * The memo skips a row whose note is still the same object, so a changed note must come as a new
 * object to be drawn again.
 */
export const CloudNoteListRow = memo(({ note }: { note: CloudNote }) => {
  const store = useCloudNotesStore();
  const isTrash = useCloudNotes((state) => state.trashMode);
  // The note being opened counts before the one still shown, so the highlight moves without
  // waiting for the load. With ?? an openingNoteId of 0 counts too, and then the row of the
  // current note is not active.
  const isActive = useCloudNotes((state) => (state.openingNoteId ?? state.currentNote?.id) === note.id);
  // The active row does not show the conflict mark, even while its id is in the list.
  const isWaiting = useCloudNotes((state) => state.conflictedNotes.includes(note.id)) && !isActive;
  const query = useCloudNotes((state) => state.searchInput);
  const location = useCloudNotes((state) => notebookPath(state, note.notebook));
  // Also the text that is highlighted and that a drag carries, so none of them is ever empty.
  const title = note.title || "无标题";
  const tags = note.tags.map((tag) => `#${tag}`).join(" ");

  function openMenu(event: MouseEvent) {
    // Keeps the browser's own menu from opening as well.
    event.preventDefault();
    // Leaves 300 px to the right and 330 px below for the menu. In a window 1000 px wide, a click
    // at 900 gives an x of 700, while one at 200 stays at 200.
    const [x, y] = [Math.min(event.clientX, innerWidth - 300), Math.min(event.clientY, innerHeight - 330)];
    store.setState({ organizeContext: { note, x, y } });
  }

  return (
    <li
      data-note-id={note.id}
      draggable={!isTrash}
      onDragStart={({ dataTransfer }) => {
        // A drop target that asks for another effect, such as a copy, gets no drop.
        dataTransfer.effectAllowed = "move";
        // Drag data holds text only, so the id goes in as a string. The entries of the notebook
        // pane look for this type.
        dataTransfer.setData(NOTE_DRAG_TYPE, String(note.id));
        // Lets the title be dropped where plain text is taken, such as a text field.
        dataTransfer.setData("text/plain", title);
      }}
      style={{ height: ROW_HEIGHT }}
      className={classes(
        "group flex items-center rounded-md pr-1.5",
        isActive ? "bg-accent-soft" : "hover:bg-hover",
      )}
    >
      <button
        type="button"
        disabled={isTrash}
        aria-current={isActive || undefined}
        onClick={() => store.openCloudNote(note)}
        onContextMenu={isTrash ? undefined : openMenu}
        className="flex h-full min-w-0 flex-1 flex-col justify-center gap-1 rounded-md px-2.5 text-left -outline-offset-2"
      >
        <span className="w-full truncate font-medium text-base">
          <CloudNoteMatchHighlight text={title} query={query} />
        </span>
        <span className="flex w-full items-center gap-1 whitespace-nowrap text-muted text-xs">
          {note.daily_date && (
            <CalendarDays size={12} aria-label="今日笔记" className="shrink-0 text-accent" />
          )}
          {isWaiting && <span className="text-danger">版本冲突</span>}
          {isWaiting && "·"}
          <span className="tabular-nums">{noteTime((isTrash && note.deleted_at) || note.updated_at)}</span>·
          <span title={location} className="truncate">
            {location}
          </span>
          {tags && "·"}
          {tags && (
            <span title={tags} className="truncate">
              {tags}
            </span>
          )}
        </span>
      </button>
      {isTrash ? (
        <>
          {note.marked && (
            <Star size={14} aria-label="已标记" className="mr-2 shrink-0 fill-current text-warning" />
          )}
          <Button size="sm" onClick={() => store.restoreCloudNote(note)}>
            恢复
          </Button>
        </>
      ) : (
        <>
          <IconButton
            size="sm"
            label={note.marked ? "取消标记" : "标记"}
            className={note.marked ? undefined : ON_HOVER}
            onClick={() => store.toggleCloudNoteMark(note)}
          >
            <Star size={14} className={note.marked ? "fill-current text-warning" : undefined} />
          </IconButton>
          <IconButton
            size="sm"
            label="移入回收站"
            className={note.marked ? ON_HOVER_IN_PLACE : ON_HOVER}
            onClick={() => store.trashCloudNote(note)}
          >
            <Trash2 size={14} />
          </IconButton>
        </>
      )}
    </li>
  );
});
