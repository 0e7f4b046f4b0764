/*
 * Puts a search box and a type choice above the full list of notes. The tools hand each change to
 * the store's narrow, and the list reads its items from the same store.
 */
import { SearchInput } from "@/core/ui";
import { Choices } from "../pieces";
import { useReading, useReadingStore } from "../state/context";
import { NotesList } from "./NotesList";

/**
 * "as const" keeps the values as literal types, so Choices passes narrow one of these three
 * instead of any string.
 */
const TYPES = [
  { value: "all", text: "全部" },
  { value: "highlight", text: "划线原文" },
  { value: "thought", text: "我的想法" },
] as const;

export const NotesTab = () => (
  <div>
    <NotesTools />
    <NotesList />
  </div>
);

function NotesTools() {
  const { narrow } = useReadingStore();
  const searchText = useReading((state) => state.searchText);
  const filter = useReading((state) => state.filter);
  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
      <SearchInput
        label="搜索阅读笔记"
        placeholder="搜索划线、想法或标签"
        maxLength={200}
        value={searchText}
        onChange={(searchText) => narrow({ searchText })}
        className="min-w-60 flex-1"
      />
      <Choices label="笔记类型" options={TYPES} value={filter} onChange={(filter) => narrow({ filter })} />
    </div>
  );
}
