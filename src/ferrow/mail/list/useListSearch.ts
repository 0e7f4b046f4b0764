import { useEffect, useRef, useState } from "react";
import { store } from "../../core/data/view-state";
import { searchAtom, useSearchValue } from "../../core/search/search-state";
import { highlightOf, joinUnread, splitUnread, TYPING_PAUSE_MS, toggleUnreadTerm } from "../search-terms";

const commit = (value: string) =>
  store.set(searchAtom, (state) => ({ ...state, value, highlight: highlightOf(value) }));

/** What is typed shows at once, and reaches the lists after a pause. */
export function useListSearch() {
  const [{ value }] = useSearchValue();
  const [typed, setTyped] = useState<string>();
  const pending = useRef<{ text: string; timer: number }>(undefined);

  useEffect(() => {
    // Any new search ends the wait, whoever made it.
    const stop = store.sub(searchAtom, () => {
      clearTimeout(pending.current?.timer);
      pending.current = undefined;
      setTyped(undefined);
    });
    return () => {
      if (pending.current) commit(pending.current.text);
      stop();
    };
  }, []);

  const boxText = typed ?? value;
  const { search, unread } = splitUnread(boxText);
  return {
    search,
    unread,
    /** While an input method composes, the text only shows: half a word in Latin letters finds nothing. */
    setSearch(next: string, isComposing = false) {
      const text = joinUnread(next, unread);
      clearTimeout(pending.current?.timer);
      pending.current = isComposing
        ? undefined
        : { text, timer: window.setTimeout(commit, TYPING_PAUSE_MS, text) };
      setTyped(text);
    },
    toggleUnread: () => commit(toggleUnreadTerm(boxText)),
  };
}
