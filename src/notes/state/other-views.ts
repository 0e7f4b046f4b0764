import { api, clearRequestCache } from "@/core/api";
import { messageOf, type Page } from "./page";
import type { NotesState, NotesView } from "./state";

/** Set the view and the review's filter with `setState`: their loaders follow by themselves. */
export interface OtherViewActions {
  loadReview(): Promise<void>;
  /** For the buttons that ask for another selection: the same question would get the same answer for a while. */
  reloadReview(): Promise<void>;
  loadStats(): Promise<void>;
  loadTrash(): Promise<void>;
  /** Loads what the view on show needs. */
  loadView(): void;
  restoreFromTrash(noteId: number): Promise<void>;
}

const REVIEW_FILTER = ["reviewTag", "reviewExcludedTag", "reviewMonths", "reviewLimit"] as const;

export function openOtherViews(page: Page) {
  const { getState, setState } = page;
  let latest = 0;

  async function load(fallback: string, fetch: () => Promise<Partial<NotesState>>) {
    latest += 1;
    const own = latest;
    setState({ viewLoading: true, viewError: "" });
    const change = await fetch().catch((error: unknown) => ({ viewError: messageOf(error, fallback) }));
    if (own === latest) setState({ ...change, viewLoading: false });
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
  const loaders: Partial<Record<NotesView, () => Promise<void>>> = {
    review: loadReview,
    stats: loadStats,
    trash: loadTrash,
  };

  const actions: OtherViewActions = {
    loadReview,
    reloadReview() {
      clearRequestCache();
      return loadReview();
    },
    loadStats,
    loadTrash,
    loadView: () => loaders[getState().view]?.(),
    async restoreFromTrash(noteId) {
      try {
        await api.notes.restore(noteId);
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
          latest += 1;
          if (state.viewLoading || state.viewError) setState({ viewLoading: false, viewError: "" });
          loaders[state.view]?.();
        } else if (state.view === "review" && REVIEW_FILTER.some((key) => state[key] !== before[key])) {
          loadReview();
        }
      }),
  };
}
