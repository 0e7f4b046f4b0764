/*
 * Holds the list of one year's records together with the shelf and the WeRead connection, and
 * keeps them up to date. A load fetches the three side by side, and polling afterwards refreshes
 * the records alone. The editor puts its saved, deleted and newly linked items in directly,
 * without a reload. Changes to records replace the array instead of altering it, and the polling
 * relies on that to notice them.
 */
import {
  bookReadingStatus,
  compareYearRecords,
  type ReadingBook,
  type ReadingConnection,
  type ReadingYearRecord,
  type YearRecordStatus,
} from "common/reading";
import { createStore } from "zustand/vanilla";
import { api, fresh } from "@/core/api";
import { createLatest, startPolling } from "@/core/async";
import { keepKnown } from "@/core/keep-known";
import { messageOf } from "@/core/messageOf";
import { isShownRecord, type ShownRecord, withStatus, YEAR_RECORD_STATUS_LABELS } from "../../rules/year";
import type { Toast } from "../../state/state";

export interface PlanHost {
  userId?: number;
  toast: Toast;
  onBooksChanged(): void;
}

/**
 * Five minutes: 5 × 60,000 = 300,000 ms.
 */
const FOLLOW_EVERY_MS = 5 * 60_000;

/** One year's records, and the books that they may be linked to. */
export function createPlan(firstYear: number, { toast, onBooksChanged }: PlanHost) {
  const store = createStore(() => ({
    year: firstYear,
    filter: "all" as YearRecordStatus | "all",
    records: [] as ShownRecord[],
    books: [] as ReadingBook[],
    /** The shelf has loaded at least once. Until then a book that is missing in `books` may stand on it. */
    isShelfKnown: false,
    /** None while it is not known. */
    connection: null as ReadingConnection | null,
    isLoading: true,
    loadError: "",
    isSyncing: false,
    isUpdating: false,
  }));
  const { getState, setState } = store;
  // Switching years quickly leaves several loads under way; only the latest may write its answer
  // or its error.
  const loads = createLatest();

  const takeShelf = (books: ReadingBook[]) => setState({ books, isShelfKnown: true });

  async function load() {
    const isLatest = loads.begin();
    setState({ isLoading: true, loadError: "" });
    try {
      // Only the records are essential. If the shelf or the connection fails, it turns into
      // undefined and the value known so far stays, whereas failing records make the whole load
      // fail.
      const [records, books, connection] = await Promise.all([
        api.reading.yearRecords(getState().year),
        api.reading.books({ includeLinked: true }).catch(() => undefined),
        api.reading.connection().catch(() => undefined),
      ]);
      if (!isLatest()) return;
      if (books) takeShelf(books);
      if (connection) setState({ connection });
      setState({ records: records.filter(isShownRecord), isLoading: false });
    } catch (error) {
      if (!isLatest()) return;
      setState({ loadError: messageOf(error, "阅读记录加载失败"), isLoading: false });
      toast.error(getState().loadError);
    }
  }

  const reload = () => void fresh(load);

  /** Shows what other devices have written. Without an answer, or after a change made here meanwhile, all stays. */
  async function follow() {
    const { year, records, isLoading } = getState();
    if (isLoading) return;
    const answer = await fresh(() => api.reading.yearRecords(year));
    // The array itself serves as the mark: a save, a deletion or a load puts a new one in place,
    // so an answer asked for before that is ignored.
    if (getState().records === records)
      setState({ records: keepKnown(records, answer.filter(isShownRecord)) });
  }

  // Runs one piece of work per flag, so a second click does nothing while a sync and a status
  // update may overlap. The error is caught here, which lets the flag be cleared after success and
  // failure alike.
  async function alone(flag: "isSyncing" | "isUpdating", failure: string, work: () => Promise<string>) {
    if (getState()[flag]) return;
    setState({ [flag]: true });
    try {
      toast.success(await work());
      reload();
    } catch (error) {
      toast.error(messageOf(error, failure));
    }
    setState({ [flag]: false });
  }

  const without = (id: number) => getState().records.filter((record) => record.id !== id);

  return {
    ...store,
    reload,
    // Returns the way to stop: polling ends, and a load still under way can no longer write into
    // the store.
    start() {
      void load();
      const stopFollowing = startPolling({ everyMs: FOLLOW_EVERY_MS, ask: follow });
      return () => {
        loads.cancel();
        stopFollowing();
      };
    },
    showYear(year: number) {
      if (year === getState().year) return;
      // Has to be set before the load, which takes the year from the state.
      setState({ year });
      void load();
    },
    applyBookStatus: (record: ShownRecord, book: ReadingBook) =>
      alone("isUpdating", "更新状态失败", async () => {
        const status = bookReadingStatus(book);
        const { title } = await api.reading.updateYearRecord(record.id, withStatus(record, status));
        onBooksChanged();
        return `《${title}》已更新为${YEAR_RECORD_STATUS_LABELS[status]}`;
      }),
    syncWeReadShelf: () =>
      alone("isSyncing", "同步失败，请重试", async () => {
        // Also a sync that failed has changed what the workspace shows.
        await api.reading.syncShelf().finally(onBooksChanged);
        return "微信读书进度已更新";
      }),
    takeRecord(record: ReadingYearRecord) {
      // A record saved for another year than the one on show must not slip into this list.
      if (record.year !== getState().year || !isShownRecord(record)) return;
      // Any older copy is taken out first, so an id stands in the list once, and the new array is
      // sorted without touching the old one.
      setState({ records: [...without(record.id), record].sort(compareYearRecords) });
    },
    dropRecord: (id: number) => setState({ records: without(id) }),
    takeShelf,
    // Replaces the book with the same id or adds it, at the end in both cases. It leaves
    // isShelfKnown alone, since one book says nothing about the whole shelf.
    takeBook: (book: ReadingBook) =>
      setState({ books: [...getState().books.filter(({ id }) => id !== book.id), book] }),
  };
}

export type Plan = ReturnType<typeof createPlan>;
