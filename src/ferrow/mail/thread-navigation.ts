import { atom } from "jotai";

/** How the reader walks the list beside it. */
export interface ThreadNavigation {
  hasPrevious: boolean;
  hasNext: boolean;
  previous(): void;
  /** Also right after the open thread was moved away. Closes the reader at the end of the list. */
  next(): void;
}

/** Written by the list on screen. */
export const threadNavigationAtom = atom<ThreadNavigation>({
  hasPrevious: false,
  hasNext: false,
  previous() {},
  next() {},
});
