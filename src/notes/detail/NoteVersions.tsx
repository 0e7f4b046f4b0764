/*
 * Shows the open note's earlier texts from the store, each with its time and a button that hands
 * the version back to the store to be restored. The list is shown in the order the store holds it;
 * nothing is sorted here.
 */
import { Button } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import { formatNoteTime } from "../stream/note-facts";

/** The earlier texts of the open note, newest first. */
export function NoteVersions() {
  const store = useNotesStore();
  const versions = useNotes((state) => state.versions);
  // Also what shows whenever the store holds no versions for another reason.
  if (versions.length === 0)
    return <p className="py-4 text-muted text-sm">修改正文后，之前的内容会保留在这里。</p>;
  return (
    <ul className="divide-y divide-line">
      {versions.map((version) => (
        <li key={version.id} className="flex items-start gap-3 py-2.5">
          <div className="min-w-0 flex-1">
            <time dateTime={version.created_at} className="text-faint text-xs tabular-nums">
              {formatNoteTime(version.created_at)}
            </time>
            <p className="wrap-anywhere mt-0.5 line-clamp-2 text-sm">{version.content || "空记录"}</p>
          </div>
          <Button kind="quiet" size="sm" onClick={() => store.restoreNoteVersion(version)}>
            恢复
          </Button>
        </li>
      ))}
    </ul>
  );
}
