/*
 * Hands the page's store to its components: one hook gives the whole store, one a selected part of
 * the state, and one tells whether an action is running.
 */
import { createStoreContext } from "@/core/page-store";
import type { BasesStore } from "./createBasesStore";
import type { BasesState } from "./state";

export const {
  Context: BasesContext,
  useWhole: useBasesStore,
  usePart: useBases,
} = createStoreContext<BasesState, BasesStore>("A piece of the knowledge bases stands outside their page");

export const useIsBusy = () => useBases((state) => state.busyAction !== undefined);
