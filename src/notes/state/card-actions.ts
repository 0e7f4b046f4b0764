import type { QuickNote } from "common/notes";
import { api } from "@/core/api";
import { copyText } from "../copyText";
import { messageOf, type Page } from "./page";
import type { StartData } from "./start-data";
import type { StreamService } from "./stream";

/** Only one pin or trash request runs at a time. */
export interface CardActions {
  togglePin(note: QuickNote): Promise<void>;
  /** Asks first. */
  trashNote(note: QuickNote): Promise<void>;
  copyNoteMarkdown(note: QuickNote): Promise<void>;
  toggleExpanded(noteId: number): void;
}

export function openCardActions(
  page: Page,
  stream: StreamService,
  { refreshCounts }: StartData,
): CardActions {
  const { getState, setState, toast } = page;

  async function act(noteId: number, failure: string, send: () => Promise<void>) {
    setState({ cardAction: noteId });
    try {
      await send();
    } catch (error) {
      toast.error(messageOf(error, failure));
    }
    setState({ cardAction: null });
  }

  return {
    async togglePin({ id }) {
      if (getState().cardAction !== null) return;
      await act(id, "随手记置顶状态更新失败", async () => {
        await api.notes.pin(id);
        await stream.loadNotes();
      });
    },
    async trashNote({ id }) {
      if (getState().cardAction !== null) return;
      if (!window.confirm("将这条随手记移入回收站？之后仍可从回收站恢复。")) return;
      await act(id, "移入回收站失败", async () => {
        await api.notes.delete(id);
        stream.removeFromStream(id);
        refreshCounts();
        toast.success("随手记已移入回收站");
      });
    },
    async copyNoteMarkdown({ content }) {
      try {
        await copyText(content);
        toast.success("已复制 Markdown 正文");
      } catch (error) {
        toast.error(messageOf(error, "复制失败"));
      }
    },
    toggleExpanded: (noteId) =>
      setState(({ expandedNotes }) => {
        const expanded = new Set(expandedNotes);
        if (!expanded.delete(noteId)) expanded.add(noteId);
        return { expandedNotes: expanded };
      }),
  };
}
