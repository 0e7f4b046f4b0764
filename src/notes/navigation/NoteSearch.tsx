/*
 * Shows the store's search text in an input and sends edits back to the store. During an IME
 * composition the half-typed text stays in local state.
 */
import { useState } from "react";
import { SearchInput } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";

interface NoteSearchProps {
  label: string;
  clearLabel: string;
}

export function NoteSearch({ label, clearLabel }: NoteSearchProps) {
  const store = useNotesStore();
  const search = useNotes((state) => state.search);
  /** Half a word in Latin letters finds nothing: the search waits for the end of a composition. */
  const [composing, setComposing] = useState<string | null>(null);
  // An emptied field only resets `search`; `searchNotes` is called for text that has something in
  // it.
  const change = (text: string) => (text ? store.searchNotes(text) : store.setState({ search: "" }));
  return (
    <SearchInput
      autoFocus
      label={label}
      clearLabel={clearLabel}
      placeholder="搜索随手记"
      title="空格表示同时包含；用双引号搜索完整短语"
      value={composing ?? search}
      onChange={composing === null ? change : setComposing}
      onCompositionStart={(event) => setComposing(event.currentTarget.value)}
      onCompositionEnd={(event) => {
        // Back to null, so the input follows the store again.
        setComposing(null);
        change(event.currentTarget.value);
      }}
    />
  );
}
