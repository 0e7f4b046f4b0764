import type { QuickNote } from "common/notes";
import { api } from "@/core/api";
import { createLatest } from "@/core/async";
import { messageOf } from "@/core/messageOf";
import type { Page } from "./page";
import type { NotesState } from "./state";

const SETTLE_MS = 180;
const FILTERS = ["tagFilter", "dailyDate", "search"] as const;

export const listQuery = ({ tagFilter, search, dailyDate }: NotesState) => ({
  tag: tagFilter || undefined,
  search: search || undefined,
  is_daily: dailyDate ? true : undefined,
  daily_date: dailyDate || undefined,
  sort: "created_desc",
});

export function createStream(page: Page) {
  const { getState, setState, toast } = page;
  const loads = createLatest();
  /** Raised by every change that the page itself made to notes: an answer from before it is out of date. */
  let changes = 0;
  /** Notes put on top that the filter may not match, so that the server does not count them. */
  let added = 0;

  async function loadNotes(): Promise<void> {
    const isLatest = loads.begin();
    setState({ listLoading: true, loadingMore: false, listError: "", hasMore: false });
    try {
      for (;;) {
        const known = changes;
        const { items, hasMore } = await api.notes.listPage(listQuery(getState()));
        if (!isLatest()) return;
        if (known !== changes) continue;
        added = 0;
        setState({ notes: items, hasMore, listLoading: false });
        return;
      }
    } catch (error) {
      if (isLatest()) setState({ listLoading: false, listError: messageOf(error, "随手记加载失败") });
    }
  }

  async function loadMoreNotes() {
    const state = getState();
    if (state.listLoading || state.loadingMore || !state.hasMore) return;
    const isLatest = loads.begin();
    setState({ loadingMore: true });
    try {
      const offset = state.notes.length - added;
      const { items, hasMore } = await api.notes.listPage(listQuery(state), offset);
      if (!isLatest()) return;
      setState(({ notes }) => {
        const known = new Set(notes.map(({ id }) => id));
        return {
          notes: [...notes, ...items.filter(({ id }) => !known.has(id))],
          hasMore,
          loadingMore: false,
        };
      });
    } catch (error) {
      if (!isLatest()) return;
      setState({ loadingMore: false });
      toast.error(messageOf(error, "加载更多随手记失败"));
    }
  }

  return {
    loadNotes,
    loadMoreNotes,

    addToStream(note: QuickNote) {
      changes += 1;
      added += 1;
      setState(({ notes }) => ({ notes: [note, ...notes.filter(({ id }) => id !== note.id)] }));
    },
    /** Also in the review: an old copy, opened from there, would meet its own change as a conflict. */
    replaceInStream(note: QuickNote) {
      changes += 1;
      const fresh = (other: QuickNote) => (other.id === note.id ? note : other);
      setState(({ notes, review: { queue, random, onThisDay } }) => ({
        notes: notes.map(fresh).filter(({ deleted_at }) => !deleted_at),
        review: { queue: queue.map(fresh), random: random && fresh(random), onThisDay: onThisDay.map(fresh) },
      }));
    },
    removeFromStream(noteId: number) {
      changes += 1;
      setState(({ notes }) => ({ notes: notes.filter(({ id }) => id !== noteId) }));
    },

    /** Loads a moment after the start and after the last change of a filter. */
    startStream() {
      let timer = setTimeout(loadNotes, SETTLE_MS);
      const unsubscribe = page.subscribe((state, before) => {
        if (FILTERS.every((key) => state[key] === before[key])) return;
        clearTimeout(timer);
        timer = setTimeout(loadNotes, SETTLE_MS);
      });
      return () => {
        unsubscribe();
        clearTimeout(timer);
        loads.cancel();
      };
    },
  };
}

export type StreamService = ReturnType<typeof createStream>;
