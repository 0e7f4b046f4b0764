/*
 * Carries out what can be done with a note from its card, without opening it: pin, trash, copy and
 * expand. Pinning and trashing run through a shared wrapper that marks the card's note in the page
 * state, sends the request and turns a failure into a toast. Afterwards the list is brought up to
 * date through the stream service, by a reload after pinning and by a plain removal after
 * trashing.
 */
import { toggledSet } from "common/collections";
import type { QuickNote } from "common/notes";
import { api } from "@/core/api";
import { copyText } from "@/core/format";
import { messageOf } from "@/core/messageOf";
import { linkToNote } from "../detail/note-links";
import type { Page } from "./page";
import type { StartData } from "./start-data";
import type { StreamService } from "./stream";

/** Only one pin or trash request runs at a time. */
export interface CardActions {
  togglePin(note: QuickNote): Promise<void>;
  /** Asks first. */
  trashNote(note: QuickNote): Promise<void>;
  copyNoteMarkdown(note: QuickNote): Promise<void>;
  /** Copies what, pasted into another note, links to this one. */
  copyNoteLink(note: QuickNote): Promise<void>;
  toggleExpanded(noteId: number): void;
}

export function createCardActions(
  page: Page,
  stream: StreamService,
  { refreshCounts }: StartData,
): CardActions {
  const { getState, setState, toast } = page;

  // Catches what send throws, so that cardAction is cleared after a failure too. While it is set,
  // both callers return at once.
  async function act(noteId: number, failure: string, send: () => Promise<void>) {
    setState({ cardAction: noteId });
    try {
      await send();
    } catch (error) {
      toast.error(messageOf(error, failure));
    }
    setState({ cardAction: null });
  }

  async function copy(text: string, success: string) {
    try {
      await copyText(text);
      toast.success(success);
    } catch (error) {
      toast.error(messageOf(error, "复制失败"));
    }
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
        // When this request fails, the rest is skipped: the note stays in the list and the counts
        // are left alone.
        await api.notes.delete(id);
        stream.removeFromStream(id);
        refreshCounts();
        toast.success("随手记已移入回收站");
      });
    },
    copyNoteMarkdown: ({ content }) => copy(content, "已复制 Markdown 正文"),
    copyNoteLink: (note) => copy(linkToNote(note), "已复制笔记链接"),
    toggleExpanded: (noteId) => setState({ expandedNotes: toggledSet(getState().expandedNotes, noteId) }),
  };
}
