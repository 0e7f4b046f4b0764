import { SearchInput } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";

interface NoteSearchProps {
  label: string;
  clearLabel: string;
}

export function NoteSearch({ label, clearLabel }: NoteSearchProps) {
  const store = useNotesStore();
  const search = useNotes((state) => state.search);
  return (
    <SearchInput
      autoFocus
      label={label}
      clearLabel={clearLabel}
      placeholder="搜索随手记"
      title="空格表示同时包含；用双引号搜索完整短语"
      value={search}
      onChange={(text) => (text ? store.searchNotes(text) : store.setState({ search: "" }))}
    />
  );
}
