import { api, fresh } from "@/core/api";
import { createLatest } from "@/core/async";
import { messageOf } from "@/core/messageOf";
import type { Page } from "./page";
import type { StartData } from "./start-data";
import type { NotesState, NotesView } from "./state";
import type { StreamService } from "./stream";

/** Set the view and the review's filter with `setState`: their loaders follow by themselves. */
interface OtherViewActions {
  /** For the buttons that ask for another selection: the same question would get the same answer for a while. */
  reloadReview(): Promise<void>;
  /** Loads what the view on show needs. */
  loadView(): void;
  restoreFromTrash(noteId: number): Promise<void>;
}

const REVIEW_FILTER = ["reviewTag", "reviewExcludedTag", "reviewMonths", "reviewLimit"] as const;

export function createOtherViews(page: Page, stream: StreamService, { refreshCounts }: StartData) {
  const { getState, setState } = page;
  const loads = createLatest();
  /** Notes came back from the trash, and the stream does not know them yet. */
  let hasRestored = false;

  async function load(fallback: string, fetch: () => Promise<Partial<NotesState>>) {
    const isLatest = loads.begin();
    setState({ viewLoading: true, viewError: "" });
    const change = await fetch().catch((error: unknown) => ({ viewError: messageOf(error, fallback) }));
    if (isLatest()) setState({ ...change, viewLoading: false });
  }

  const loadReview = () =>
    load("每日回顾加载失败", async () => {
      const state = getState();
      const { queue, random, onThisDay } = await api.notes.review({
        tag: state.reviewTag,
        exclude_tag: state.reviewExcludedTag,
        months: state.reviewMonths,
        limit: state.reviewLimit,
      });
      return {
        review: { queue: queue ?? [], random: random ?? null, onThisDay: onThisDay ?? [] },
        reviewIndex: 0,
      };
    });
  const loadStats = () => load("随手记统计加载失败", async () => ({ stats: await api.notes.stats() }));
  const readTrash = async () => ({ trash: await api.notes.list({ trash: true }) });
  const loadTrash = () => load("回收站加载失败", readTrash);
  async function showRestored() {
    if (!hasRestored) return;
    hasRestored = false;
    await Promise.all([stream.loadNotes(), refreshCounts()]);
  }
  const loaders: Record<NotesView, () => Promise<void>> = {
    notes: showRestored,
    review: loadReview,
    stats: loadStats,
    trash: loadTrash,
  };

  const actions: OtherViewActions = {
    reloadReview: () => fresh(loadReview),
    loadView: () => loaders[getState().view](),
    async restoreFromTrash(noteId) {
      try {
        await api.notes.restore(noteId);
        hasRestored = true;
        setState(await readTrash());
      } catch {
        // The note still stands there.
      }
    },
  };

  return {
    actions,
    startOtherViews: () =>
      page.subscribe((state, before) => {
        if (state.view !== before.view) {
          loads.cancel();
          if (state.viewLoading || state.viewError) setState({ viewLoading: false, viewError: "" });
          loaders[state.view]();
        } else if (state.view === "review" && REVIEW_FILTER.some((key) => state[key] !== before[key])) {
          loadReview();
        }
      }),
  };
}
