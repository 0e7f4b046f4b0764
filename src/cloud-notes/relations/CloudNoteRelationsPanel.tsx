import type { CloudNote } from "common/cloud-notes";
import { api, fresh } from "@/core/api";
import { useLoad } from "@/core/async";
import { LoadingState } from "@/core/ui";
import { NoteSidePanel } from "../NoteSidePanel";
import { NoteChoice } from "./NoteChoice";

const SECTIONS = [
  ["outgoing", "本文链接到"],
  ["inbound", "链接到本文"],
  ["related", "智能相关"],
] as const;

interface CloudNoteRelationsPanelProps {
  note: Pick<CloudNote, "id" | "revision">;
  close(): void;
  open(note: CloudNote): void;
}

/** It asks only while it is open: relations look through all notes, which no autosave should pay for. */
export function CloudNoteRelationsPanel({ note, close, open }: CloudNoteRelationsPanelProps) {
  const { data, isLoading } = useLoad(`${note.id} ${note.revision}`, () =>
    fresh(() => api.cloudNotes.relations(note.id)),
  );

  function choose(other: CloudNote) {
    close();
    open(other);
  }

  return (
    <NoteSidePanel title="笔记关联" close={close}>
      {isLoading ? (
        <LoadingState />
      ) : (
        SECTIONS.map(([key, label]) => {
          const notes = data?.[key] ?? [];
          return (
            <section key={key} aria-label={label} className="mb-3">
              <h3 className="px-2 pt-2 pb-1 font-medium text-muted text-xs">
                {label} · {notes.length}
              </h3>
              {notes.length === 0 && <p className="p-2 text-faint text-sm">暂无</p>}
              {notes.map((other) => (
                <NoteChoice key={other.id} note={other} choose={() => choose(other)} />
              ))}
            </section>
          );
        })
      )}
    </NoteSidePanel>
  );
}
