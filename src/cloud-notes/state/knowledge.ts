import { api, fresh } from "@/core/api";
import { createLatest } from "@/core/async";
import type { Editing } from "./editing";
import type { Page } from "./page";
import { isNew } from "./snapshots";

/** The open note's way into knowledge preparation. */
export function createKnowledge(page: Page, editing: Editing) {
  const { getState, setState, toast } = page;
  const latest = createLatest();

  async function loadLink(id: number) {
    const isLatest = latest.begin();
    const knowledgeLink = await fresh(() => api.cloudNotes.knowledgeStatus(id)).catch(() => null);
    if (isLatest() && editing.isOpen(id)) setState({ knowledgeLink });
  }

  return {
    async sendNoteToKnowledge() {
      const { currentNote, collectingKnowledge, trashMode } = getState();
      if (!currentNote || collectingKnowledge || trashMode) return;
      setState({ collectingKnowledge: true });
      await page.attempt("送入知识整理失败", async () => {
        if (!(await editing.saveIfEdited(currentNote.id))) return;
        const id = await editing.storedId(currentNote.id);
        const link = await api.cloudNotes.collectKnowledge(id);
        if (editing.isOpen(id)) {
          latest.cancel();
          setState({ knowledgeLink: link });
        }
        if (link.duplicate) toast.success("当前版本已在知识整理中");
        else toast.success(link.updated ? "知识条目已同步为最新版本" : "已送入知识整理收集箱");
      });
      setState({ collectingKnowledge: false });
    },
    start: () =>
      page.subscribe(({ currentNote }, before) => {
        if (currentNote && !isNew(currentNote.id) && currentNote !== before.currentNote)
          void loadLink(currentNote.id);
      }),
  };
}
