import type { CloudNoteOption } from "common/cloud-notes";
import { useState } from "react";
import { api, fresh } from "@/core/api";
import { useLoad } from "@/core/async";
import { LoadingState, SearchInput } from "@/core/ui";
import { NoteSidePanel } from "../NoteSidePanel";
import { NoteChoice } from "./NoteChoice";

/** Without a search all notes come; the latest are enough to show. */
const MOST_SHOWN = 50;

interface CloudNoteLinkPickerProps {
  noteId: number;
  close(): void;
  choose(option: CloudNoteOption): void;
}

export function CloudNoteLinkPicker({ noteId, close, choose }: CloudNoteLinkPickerProps) {
  const [search, setSearch] = useState("");
  const { data = [], isLoading } = useLoad(search, () => fresh(() => api.cloudNotes.noteOptions(search)), {
    pauseMs: 150,
  });
  const options = data.filter(({ id }) => id !== noteId).slice(0, MOST_SHOWN);

  return (
    <NoteSidePanel
      title="插入笔记链接"
      closeLabel="关闭笔记链接"
      close={close}
      tools={<SearchInput label="按标题或正文搜索" value={search} onChange={setSearch} className="flex-1" />}
    >
      {isLoading && <LoadingState />}
      {!isLoading && options.length === 0 && (
        <p className="py-12 text-center text-faint text-sm">没有可链接的其他笔记</p>
      )}
      {options.map((option) => (
        <NoteChoice key={option.id} note={option} detail={option.notebook} choose={() => choose(option)} />
      ))}
    </NoteSidePanel>
  );
}
