import { createStore } from "zustand/vanilla";
import { knowledgeBasesApi } from "@/core/api";
import { createLatest } from "@/core/async";
import { messageOf } from "@/core/messageOf";
import { buildCatalogue } from "../rules/catalogue";
import { type BasesState, INITIAL_STATE, NO_CATALOGUE, NO_EDITS } from "./state";

export interface Surroundings {
  userId?: number;
  toast: Record<"success" | "error", (message: string) => void>;
  confirm(question: string): boolean;
  navigate(address: string, options?: { replace: boolean }): void;
  /** The code that shows an article. */
  fetchReader(): Promise<unknown>;
}

/** What all operations of the page stand on: its state, loading, one action at a time, and the guard of unsaved text. */
export function createCore(around: Surroundings) {
  const store = createStore<BasesState>(() => INITIAL_STATE);
  const { getState: get, setState: set } = store;
  const loads = createLatest();
  /** Whose answer may still change the open article. */
  const openings = createLatest();

  const report = (failure: unknown) => around.toast.error(messageOf(failure, "操作失败，请重试"));

  /** True when its answer was taken. A silent load shows neither its wait nor its failure. */
  async function load({ silent = false } = {}) {
    const isLatest = loads.begin();
    const { baseId } = get();
    if (!silent) set({ loading: true, loadError: "" });
    try {
      const [bases, detail] = await Promise.all([
        knowledgeBasesApi.list(),
        baseId ? knowledgeBasesApi.get(baseId) : undefined,
      ]);
      if (!isLatest()) return false;
      if (detail !== get().detail) set({ detail, catalogue: detail ? buildCatalogue(detail) : NO_CATALOGUE });
      set({ bases, loading: false });
      return true;
    } catch (failure) {
      if (!isLatest()) return false;
      // A silent load that took the place of a visible one has to answer for it.
      if (get().loading) set({ loading: false, loadError: messageOf(failure, "加载失败") });
      return false;
    }
  }

  async function runPageAction(key: string, work: () => Promise<unknown>) {
    if (get().busyAction) return;
    set({ busyAction: key });
    try {
      await work();
    } catch (failure) {
      report(failure);
    } finally {
      set({ busyAction: undefined });
    }
  }

  const confirmDiscardEdits = () => !get().dirty || around.confirm("当前编辑尚未保存，确定放弃这些修改吗？");

  return {
    ...around,
    store,
    get,
    set,
    loads,
    openings,
    report,
    load,
    runPageAction,
    confirmDiscardEdits,
    /** How most writes end. */
    async reload(success?: string) {
      await load({ silent: true });
      if (success) around.toast.success(success);
    },
    /** Whether the user may turn to something else on this page now. */
    mayMoveOn: () => !get().busyAction && confirmDiscardEdits(),
    mayLeave() {
      if (!confirmDiscardEdits()) return false;
      if (get().dirty) set(NO_EDITS);
      return true;
    },
  };
}

export type Core = ReturnType<typeof createCore>;
