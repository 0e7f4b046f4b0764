import type {
  ReadingBook,
  ReadingItem,
  ReadingStatsMode,
  ReadingSyncJob,
  ReadingWorkspaceState,
} from "common/reading";
import type { StoreApi } from "zustand/vanilla";
import { messageOf } from "@/core/messageOf";
import type { ReadingTab } from "../rules/address";
import type { Official } from "../rules/official";
import type { ReadingFilter } from "../rules/shelf";

export type DetailTab = "notes" | "chapters" | "community";

export const initialState = (tab: ReadingTab) => ({
  tab,
  workspace: null as ReadingWorkspaceState | null,
  job: null as ReadingSyncJob | null,
  syncSending: false,
  pageError: "",
  runningAction: null as "pause" | "export" | "tags" | null,

  selectedBook: null as ReadingBook | null,
  /** The address has changed with the selected book, so the history leads back to where it was opened. */
  hasOwnEntry: false,
  readerBook: null as ReadingBook | null,
  detailTab: "notes" as DetailTab,
  searchText: "",
  filter: "all" as ReadingFilter,
  shelfGroup: "all",
  /** How the shelf stood when a book was opened from it. */
  shelfPlace: null as { list: string; drawn: number; top: number } | null,

  items: [] as ReadingItem[],
  nextCursor: null as number | null,
  /** The first page of the notes is on its way. */
  isQuerying: false,
  loadingMore: false,
  sourceItem: null as ReadingItem | null,

  officialData: null as Official | null,
  officialError: "",
  officialLoading: false,
  statsMode: "monthly" as ReadingStatsMode,
  statsDate: "",
  chapterUid: "",
  reviewType: "0",

  yearPlanDirty: false,
  yearPlanInitialBook: null as ReadingBook | null,
});

export type ReadingState = ReturnType<typeof initialState>;

export type Toast = Record<"error" | "success" | "info", (message: string) => void>;

/** What each concern of the store is built from. */
export interface Ground extends StoreApi<ReadingState> {
  toast: Toast;
  /** One at a time: another is left out meanwhile. A failure becomes a toast. */
  runAction(name: ReadingState["runningAction"], work: () => Promise<void>): Promise<void>;
}

export const isActing = (state: ReadingState) => state.runningAction !== null;
export const isBusy = (state: ReadingState) => isActing(state) || state.officialLoading;

export const readingErrorText = (error: unknown) => messageOf(error, "操作失败，请重试");
