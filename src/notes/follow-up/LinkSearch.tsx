/*
 * Searches the user's notes while they type and offers those that can still be linked to the open
 * note. The words in the field drive the load, its result is filtered against the connections
 * handed in, and a press passes the chosen note to `onChoose`. Linking, and closing this box
 * afterwards, is left to the parent.
 */
import type { QuickNote, QuickNoteConnections } from "common/notes";
import { useLayoutEffect, useRef, useState } from "react";
import { api } from "@/core/api";
import { useLoad } from "@/core/async";
import { SearchInput, Spinner } from "@/core/ui";
import { useNotes } from "../state/NotesProvider";
import { noteTitle } from "./short-forms";

interface LinkSearchProps {
  noteId: number;
  connections: QuickNoteConnections;
  onChoose(note: QuickNote): void;
}

const PAUSE_MS = 200;
/**
 * The limit applies before connected notes are filtered out, so fewer may be offered: of 30 found
 * with 4 connected already, 26 remain.
 */
const MOST_FOUND = 30;

/** Finds a note to link that is not connected yet. */
export function LinkSearch({ noteId, connections, onChoose }: LinkSearchProps) {
  const isBusy = useNotes((state) => state.followUpBusy);
  const box = useRef<HTMLDivElement>(null);
  const [search, setSearch] = useState("");
  // The request gets the trimmed words, while the load is keyed on the text as typed. An empty
  // field asks too, with an empty search.
  const findNotes = () => api.notes.listPage({ search: search.trim() }, 0, MOST_FOUND);
  const { data, isLoading, error } = useLoad(search, findNotes, { failure: "搜索失败", pauseMs: PAUSE_MS });

  // The focus alone brings only the field into sight, not what it finds.
  useLayoutEffect(() => {
    // With "nearest" the page scrolls no further than needed, and not at all when the box is in
    // full view. A layout effect does this before the browser paints.
    box.current?.scrollIntoView({ block: "nearest" });
  }, []);

  const { related, follow_ups, sources } = connections;
  // The open note is in the set as well, so it can't be linked to itself. With note 5 open, 7
  // related and 9 a source, a result of 5, 7, 8 and 9 leaves only 8. Suggestions are not in the
  // set, since they are not linked yet and may be chosen here.
  const connected = new Set([noteId, ...[...related, ...follow_ups, ...sources].map(({ id }) => id)]);
  const candidates = (data?.items ?? []).filter(({ id }) => !connected.has(id));

  return (
    <div ref={box} className="my-2 rounded-lg border border-line bg-panel p-2">
      <SearchInput
        autoFocus
        label="搜索要关联的记录"
        placeholder="搜索已有记录…"
        value={search}
        onChange={setSearch}
      />
      <div className="mt-1 h-56 overflow-y-auto" aria-busy={isLoading}>
        {isLoading ? (
          <p role="status" className="flex items-center gap-2 px-2 py-2 text-muted text-sm">
            <Spinner size={14} />
            搜索中…
          </p>
        ) : error ? (
          <p role="alert" className="px-2 py-2 text-danger text-sm">
            {error}
          </p>
        ) : (
          candidates.map((note) => (
            <button
              key={note.id}
              type="button"
              disabled={isBusy}
              onClick={() => onChoose(note)}
              className="block h-8 w-full truncate rounded-md px-2 text-left text-sm hover:bg-hover max-md:h-11"
            >
              {noteTitle(note)}
            </button>
          ))
        )}
        {!isLoading && !error && candidates.length === 0 && (
          <p className="px-2 py-2 text-muted text-sm">没有可添加的记录，试试其他关键词。</p>
        )}
      </div>
    </div>
  );
}
