/*
 * Loads the connections of a note and offers the two actions that change them: saving a follow-up
 * and linking an existing note. Both go through `run`, which uses `followUpBusy` in the store as a
 * lock shared with the lists, form and panel. After the server has answered, the loaded
 * connections are patched in place instead of being fetched again. Work that finishes after the
 * component is gone must leave the page's state alone, which `present` decides.
 */
import { without } from "common/collections";
import { extractNoteTags } from "common/note-tags";
import type { QuickNote, QuickNoteConnections } from "common/notes";
import { useEffect, useRef, useState } from "react";
import { api } from "@/core/api";
import { useAttempt, useLoad } from "@/core/async";
import { useToast } from "@/core/ui";
import { useNotesStore } from "../state/NotesProvider";
import { useFollowUpDraft } from "./useFollowUpDraft";

/**
 * One shared object, so the fallback keeps its identity from render to render while there is no
 * data.
 */
const NO_CONNECTIONS: QuickNoteConnections = { sources: [], related: [], follow_ups: [], suggestions: [] };

/** A note's connections and the follow-up that is being written on it. */
export function useFollowUps(noteId: number) {
  const store = useNotesStore();
  const toast = useToast();
  const { userId } = store.getState();
  const present = useRef(false);
  const attempt = useAttempt();
  const loaded = useLoad(noteId, () => api.notes.connections(noteId));
  const { data: connections = NO_CONNECTIONS, isLoading, error } = loaded;
  const place = `brenlow.notes.follow-up:${userId}:${noteId}`;
  const { draft, changeDraft, sendingKey, clearDraft } = useFollowUpDraft(place);
  const [isSaving, setIsSaving] = useState(false);

  // Set in the effect and not just once at the start, since React's Strict Mode runs setup,
  // cleanup and setup again in development. The cleanup frees the lock itself, because `run` no
  // longer does so once `present` is false.
  useEffect(() => {
    present.current = true;
    return () => {
      present.current = false;
      store.setState({ followUpBusy: false, followUpAtRisk: false });
    };
  }, [store]);

  /** One request at a time; while it runs, the page neither closes nor switches the note. */
  async function run(failure: string, request: () => Promise<void>) {
    // Nothing is awaited between the check and the set, so a second press is refused even before
    // the buttons have rendered as disabled. After an unmount the lock is left alone at the end,
    // as a newly opened note may hold it by then.
    if (store.getState().followUpBusy) return;
    store.setState({ followUpBusy: true });
    await attempt(failure, request);
    if (present.current) store.setState({ followUpBusy: false });
  }

  return {
    connections,
    isLoading,
    error,
    load: loaded.reload,
    draft,
    isSaving,
    changeDraft,

    async save() {
      const content = draft.trim();
      if (!content || isLoading || error || store.getState().followUpBusy) return;
      setIsSaving(true);
      await run("保存失败，草稿已保留", async () => {
        const note = await api.notes.followUp(
          noteId,
          { content, tags: extractNoteTags(content) },
          sendingKey(),
        );
        // Comes before the check of `present`: the note is saved even if the dialog has gone, and
        // its draft must not be offered again. If the request throws, this line isn't reached and
        // the draft stays.
        clearDraft(content);
        if (!present.current) return;
        // Taking the id out first keeps a note that is already in the list from showing twice. The
        // saved one goes to the front: 7, 3 becomes 9, 7, 3.
        loaded.patch((known) => ({ ...known, follow_ups: [note, ...without(known.follow_ups, note.id)] }));
        store.loadNotes();
        store.refreshCounts();
        toast.success("已保存新记录，并关联原记录");
      });
      setIsSaving(false);
    },

    /** True when the note is linked now. */
    async link(note: QuickNote) {
      // Stays false when `run` refuses, when the request fails, and when the component has gone
      // before the answer.
      let isLinked = false;
      await run("添加关联失败", async () => {
        await api.notes.connect(noteId, note.id);
        if (!present.current) return;
        isLinked = true;
        // The note moves from the suggestions to the end of the related ones in one patch, so no
        // render shows it in both.
        loaded.patch((known) => ({
          ...known,
          related: [...without(known.related, note.id), note],
          suggestions: without(known.suggestions, note.id),
        }));
        toast.success("已添加关联记录");
      });
      return isLinked;
    },
  };
}

export type FollowUps = ReturnType<typeof useFollowUps>;
