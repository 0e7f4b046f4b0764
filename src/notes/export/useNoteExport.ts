/*
 * Fetches the notes for the current filter, has a writer turn them into text and downloads it. The
 * two formats share this path and differ in writer, file ending and wording.
 */
import type { QuickNote } from "common/notes";
import { api, fresh } from "@/core/api";
import { downloadText } from "@/core/format";
import { formatDate } from "@/core/format/dates";
import { messageOf } from "@/core/messageOf";
import { useToast } from "@/core/ui";
import { useNotesStore } from "../state/NotesProvider";
import { listQuery } from "../state/stream";
import { notesAsHtml } from "./html-file";
import { notesAsMarkdown } from "./markdown-file";

/** Downloads every note that fits the stream's filter, in one file. */
export function useNoteExport() {
  const store = useNotesStore();
  const toast = useToast();

  async function fetchExportNotes() {
    // Kept in the store, where the export buttons read it. finally clears it after a failure as
    // well, or they would stay disabled.
    store.setState({ exporting: true });
    try {
      // An answer from some minutes ago may lack what another device has written since.
      return await fresh(() => api.notes.list(listQuery(store.getState())));
    } finally {
      store.setState({ exporting: false });
    }
  }

  async function exportNotes(type: "markdown" | "html", write: (notes: QuickNote[], now: Date) => string) {
    try {
      // A failed request ends in the catch below, like an error while writing the file.
      const notes = await fetchExportNotes();
      if (notes.length === 0) {
        toast.info("当前没有可导出的随手记");
        return;
      }
      // One moment serves both the file name and the time the HTML page shows.
      const now = new Date();
      const isHtml = type === "html";
      const fileName = `随手记-${formatDate(now, "yyyy-MM-dd-HHmm")}.${isHtml ? "html" : "md"}`;
      downloadText(write(notes, now), fileName, `text/${type}`);
      toast.success(`已导出当前记录的 ${notes.length} 条${isHtml ? " HTML " : ""}笔记`);
    } catch (error) {
      toast.error(messageOf(error, "导出随手记失败"));
    }
  }

  return {
    exportMarkdown: () => exportNotes("markdown", notesAsMarkdown),
    exportHtml: () => exportNotes("html", notesAsHtml),
  };
}
