/*
 * Ties the store context to the reading page's types; useReadingStore gives the store, useReading
 * a selected part.
 */
import { createStoreContext } from "@/core/page-store";
import type { ReadingState } from "./state";
import type { ReadingStore } from "./store";

export const {
  Context: ReadingContext,
  useWhole: useReadingStore,
  usePart: useReading,
} = createStoreContext<ReadingState, ReadingStore>("A piece of the reading page stands outside it");
