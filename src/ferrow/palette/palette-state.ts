/*
 * Keeps the state of the command palette. Whether it is open stands in the address, while the view
 * and what was typed stand in an atom that components read and plain functions change. Closing
 * touches the address alone, so whoever watches it must call resetPalette for a fresh start next
 * time.
 */
import { atom, useAtomValue } from "jotai";
import { readAddressKey, setAddressKeys } from "../core/address";
import { store } from "../core/data/view-state";
import type { FilterBuilderFields } from "./search-filters";

export type PaletteView =
  "main" | "search" | "filter" | "labels" | "savedSearches" | "filterBuilder" | "help";

/**
 * Also the state that a reset returns to, so a new field needs its starting value here.
 */
const UNTOUCHED = {
  view: "main" as PaletteView,
  mainText: "",
  /** Of the search, filter and labels views. */
  searchText: "",
  saveName: "",
  builderFields: {} as FilterBuilderFields,
  /** Enter was pressed before the views had arrived. */
  isEnterWaiting: false,
};

const paletteAtom = atom(UNTOUCHED);

export const usePalette = () => useAtomValue(paletteAtom);
/**
 * Merges into the present state; fields not named in the change stay as they are.
 */
export const changePalette = (change: Partial<typeof UNTOUCHED>) =>
  store.set(paletteAtom, (palette) => ({ ...palette, ...change }));
export const resetPalette = () => store.set(paletteAtom, UNTOUCHED);
/**
 * The texts survive a change of view: one typed in the search view is still there in the filter
 * view, as both use searchText.
 */
export const showView = (view: PaletteView) => changePalette({ view });

/**
 * Only the exact text "true" counts as open.
 */
export const isPaletteOpen = () => readAddressKey("isCommandPaletteOpen") === "true";
export const openPalette = () => setAddressKeys({ isCommandPaletteOpen: "true" });
export const closePalette = () => setAddressKeys({ isCommandPaletteOpen: null });

/** Escape, or a click beside it. */
export const stepBack = () => (store.get(paletteAtom).view === "main" ? closePalette() : showView("main"));

const PLACEHOLDERS: Partial<Record<PaletteView, string>> = {
  main: "Type a command or search...",
  search: "Search your emails...",
  filter: "Type to filter...",
  labels: "Search labels...",
};

/** The properties of the current view's input. */
export function usePaletteInput() {
  const palette = usePalette();
  // The main view has a text of its own, so stepping back to it brings back what was typed there.
  const field = palette.view === "main" ? "mainText" : "searchText";
  return {
    placeholder: PLACEHOLDERS[palette.view],
    value: palette[field],
    readOnly: palette.isEnterWaiting,
    // Writes to the field of the view that was drawn, here mainText or searchText.
    onValueChange: (text: string) => changePalette({ [field]: text }),
  };
}
