/*
 * Gives a component the live active filters and the call that clears them.
 */
import { useAtomValue } from "jotai";
import { activeFiltersAtom, clearAllFilters } from "./active-filters";

export const useCommandPalette = () => ({ activeFilters: useAtomValue(activeFiltersAtom), clearAllFilters });
