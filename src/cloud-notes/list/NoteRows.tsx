/*
 * Picks what stands under the list header: the rows, a loading state, an invitation to write, or
 * nothing. The rows get the notes loaded so far and ask the store for more as the list is
 * scrolled.
 */
import { FileText, Star, Trash2 } from "lucide-react";
import { Button, EmptyState, LoadingState, RowsInView } from "@/core/ui";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";
import { viewKeyOf } from "../state/lists";
import { CloudNoteListRow, ROW_HEIGHT } from "./CloudNoteListRow";

/**
 * The trash is tested first, and only the plain list offers to create a note.
 */
function NoNotes() {
  const store = useCloudNotesStore();
  const isTrash = useCloudNotes((state) => state.trashMode);
  const isMarked = useCloudNotes((state) => state.markedOnly);
  const look = { size: 28, strokeWidth: 1.5 };
  if (isTrash) return <EmptyState icon={<Trash2 {...look} />} title="回收站是空的" />;
  if (isMarked) return <EmptyState icon={<Star {...look} />} title="还没有标记的云笔记" />;
  const action = <Button onClick={() => store.createCloudNote()}>创建第一篇</Button>;
  return <EmptyState icon={<FileText {...look} />} title="还没有云笔记" action={action} />;
}

function Rows() {
  const { loadNotesUpTo } = useCloudNotesStore();
  const notes = useCloudNotes((state) => state.noteList);
  // Counted into the total: 50 notes loaded and 150 not yet give 200.
  const unloaded = useCloudNotes((state) => state.unloadedCount);
  // Without this, scrolling on during a load could ask for the same notes again.
  const mayLoadMore = useCloudNotes((state) => state.unloadedCount > 0 && !state.listLoading);
  return (
    <RowsInView
      items={notes}
      rowHeight={ROW_HEIGHT}
      total={notes.length + unloaded}
      onReach={mayLoadMore ? loadNotesUpTo : undefined}
      className="flex-1 p-1.5 max-md:pb-20"
    >
      {(note) => <CloudNoteListRow key={note.id} note={note} />}
    </RowsInView>
  );
}

export function NoteRows() {
  // Used as the key of Rows, so another view starts as a new list and not at the old scroll
  // position.
  const view = useCloudNotes(viewKeyOf);
  const shown = useCloudNotes(({ noteList, listLoading, listError }) => {
    if (noteList.length > 0) return "rows";
    // Reached only without notes, so a reload leaves the present rows standing. After an error
    // nothing is shown, as ListPane already tells of it and "empty" would be untrue.
    return listLoading ? "waiting" : listError ? "nothing" : "empty";
  });
  if (shown === "rows") return <Rows key={view} />;
  if (shown === "waiting") return <LoadingState />;
  return shown === "empty" && <NoNotes />;
}
