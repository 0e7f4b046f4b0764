import { atom, useAtom } from "jotai";

export interface SearchState {
  /** What every thread list sends as `q`. */
  value: string;
  /** One word that the rows mark. */
  highlight: string;
  folder: string;
}

export const NO_SEARCH: SearchState = { value: "", highlight: "", folder: "" };

export const searchAtom = atom(NO_SEARCH);
export const useSearchValue = () => useAtom(searchAtom);
