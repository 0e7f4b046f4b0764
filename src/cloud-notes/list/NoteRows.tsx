import { FileText, Star, Trash2 } from "lucide-react";
import { useEffect, useState } from "react";
import { Button, EmptyState, LoadingState } from "@/core/ui";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";
import { viewKeyOf } from "../state/lists";
import { CloudNoteListRow, ROW_HEIGHT } from "./CloudNoteListRow";

/** Rows drawn above and below those in view, and the step in which the drawn ones follow the scrolling. */
const SPARE_ROWS = 4;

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

function RowsInView() {
  const { loadNotesUpTo } = useCloudNotesStore();
  const notes = useCloudNotes((state) => state.noteList);
  const total = useCloudNotes((state) => state.noteList.length + state.unloadedCount);
  const [step, setStep] = useState(0);
  const first = Math.max(0, step - 1) * SPARE_ROWS;
  const end = (step + 2) * SPARE_ROWS + Math.ceil(Math.max(screen.height, innerHeight) / ROW_HEIGHT);
  const isWaiting = useCloudNotes((state) => state.listLoading && end >= state.noteList.length);
  useEffect(() => {
    if (!isWaiting && end >= notes.length) loadNotesUpTo(end);
  }, [loadNotesUpTo, end, notes, isWaiting]);

  return (
    <div
      className="min-h-0 flex-1 overflow-y-auto p-1.5 [overflow-anchor:none] max-md:pb-20"
      onScroll={({ currentTarget }) =>
        setStep(Math.floor(Math.max(0, currentTarget.scrollTop) / ROW_HEIGHT / SPARE_ROWS))
      }
    >
      <ul style={{ height: total * ROW_HEIGHT, paddingTop: Math.min(first, total) * ROW_HEIGHT }}>
        {notes.slice(first, end).map((note) => (
          <CloudNoteListRow key={note.id} note={note} />
        ))}
      </ul>
    </div>
  );
}

export function NoteRows() {
  const view = useCloudNotes(viewKeyOf);
  const shown = useCloudNotes(({ noteList, listLoading, listError }) => {
    if (noteList.length > 0) return "rows";
    return listLoading ? "waiting" : listError ? "nothing" : "empty";
  });
  if (shown === "rows") return <RowsInView key={view} />;
  if (shown === "waiting") return <LoadingState />;
  return shown === "empty" && <NoNotes />;
}
