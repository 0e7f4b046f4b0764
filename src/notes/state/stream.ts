import type { QuickNote } from "common/notes";
import { api } from "@/core/api";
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
  let latest = 0;
  /** Raised by every change that the page itself made to notes: an answer from before it is out of date. */
  let changes = 0;
  /** Notes put on top that the filter may not match, so that the server does not count them. */
  let added = 0;

  async function loadNotes(): Promise<void> {
    latest += 1;
    const load = latest;
    setState({ listLoading: true, loadingMore: false, listError: "", hasMore: false });
    try {
      for (;;) {
        const known = changes;
        const { items, hasMore } = await api.notes.listPage(listQuery(getState()));
        if (load !== latest) return;
        if (known !== changes) continue;
        added = 0;
        setState({ notes: items, hasMore, listLoading: false });
        return;
      }
    } catch (error) {
      if (load === latest) setState({ listLoading: false, listError: messageOf(error, "随手记加载失败") });
    }
  }

  async function loadMoreNotes() {
    const state = getState();
    if (state.listLoading || state.loadingMore || !state.hasMore) return;
    latest += 1;
    const load = latest;
    setState({ loadingMore: true });
    try {
      const offset = state.notes.length - added;
      const { items, hasMore } = await api.notes.listPage(listQuery(state), offset);
      if (load !== latest) return;
      setState(({ notes }) => {
        const known = new Set(notes.map(({ id }) => id));
        return {
          notes: [...notes, ...items.filter(({ id }) => !known.has(id))],
          hasMore,
          loadingMore: false,
        };
      });
    } catch (error) {
      if (load !== latest) return;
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
        notes: notes.map(fresh),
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
        latest += 1;
      };
    },
  };
}

export type StreamService = ReturnType<typeof createStream>;
