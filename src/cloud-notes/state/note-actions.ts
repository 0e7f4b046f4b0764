import type { CloudNote, CloudNoteVersion } from "common/cloud-notes";
import { ApiError, api } from "@/core/api";
import type { Editing } from "./editing";
import { isFiledInView, type Lists } from "./lists";
import type { Opening } from "./opening";
import type { Page } from "./page";

type Filing = Pick<CloudNote, "notebook"> | Pick<CloudNote, "tags">;

/** The tags of now, with what `next` adds to those of before and takes from them. */
const withTagChange = (now: string[], before: string[], next: string[]) =>
  [...new Set([...now, ...next])].filter((tag) => next.includes(tag) || !before.includes(tag));

/** A move or a change of tags holds on top of what another device saved meanwhile. `seen` is what was changed here. */
async function sendFiling(seen: CloudNote, known: CloudNote, patch: Filing) {
  let newest = known;
  for (let attempt = 0; attempt < 2; attempt++) {
    const filing = "tags" in patch ? { tags: withTagChange(newest.tags, seen.tags, patch.tags) } : patch;
    try {
      return await api.cloudNotes.update(seen.id, { ...filing, expected_revision: newest.revision });
    } catch (error) {
      if (!(error instanceof ApiError && error.status === 409 && error.current)) throw error;
      newest = error.current as CloudNote;
    }
  }
  throw new Error("整理笔记失败，请重试");
}

/** What is done to a whole note: trash, mark, versions, filing. */
export function createNoteActions(page: Page, lists: Lists, editing: Editing, { openCloudNote }: Opening) {
  const { getState, setState, toast, attempt } = page;
  const listed = (id: number) => getState().noteList.find((note) => note.id === editing.idNow(id));

  const organizeCloudNote = (note: CloudNote, patch: Filing, success: string) =>
    attempt("整理笔记失败", async () => {
      if (!(await editing.saveIfEdited(note.id))) return;
      const id = await editing.storedId(note.id);
      const cached = page.fullNoteCache.get(id);
      const newest = cached && cached.revision > note.revision ? cached : note;
      const updated = await sendFiling({ ...note, id }, newest, patch);
      lists.showChanged(editing.learn(updated));
      if (editing.isOpen(id) && !isFiledInView(updated, getState())) await openCloudNote(null);
      setState(({ organizeContext: menu }) => ({ organizeContext: menu?.note.id === note.id ? null : menu }));
      toast.success(success);
    });

  return {
    organizeCloudNote,
    async moveNote(id: number, notebook: string) {
      const note = listed(id);
      if (note && note.notebook !== notebook)
        await organizeCloudNote(note, { notebook }, `已移到「${notebook}」`);
    },
    async tagNote(id: number, tag: string) {
      const note = listed(id);
      if (note && !note.tags.includes(tag))
        await organizeCloudNote(note, { tags: [...note.tags, tag] }, `已添加标签 #${tag}`);
    },

    trashCloudNote: ({ id, title }: CloudNote) =>
      attempt("删除失败", async () => {
        if (!window.confirm(`将「${title}」移入回收站？`)) return;
        // The last words go along, so that the note comes back from the trash as it was seen.
        await editing.saveIfEdited(id);
        // Without a network a new note that nobody has written in just goes.
        if (!editing.editOfId(id)?.isUntouchedNew()) await api.cloudNotes.delete(await editing.storedId(id));
        const gone = editing.idNow(id);
        editing.discard(gone);
        if (editing.isOpen(gone)) await openCloudNote(null);
        lists.removeFromList(gone);
        toast.success("已移入回收站");
      }),

    restoreCloudNote: ({ id }: CloudNote) =>
      attempt("恢复失败", async () => {
        await api.cloudNotes.restore(id);
        lists.removeFromList(id);
        toast.success("已恢复云笔记");
      }),

    toggleCloudNoteMark: ({ id }: CloudNote) =>
      attempt("标记失败", async () => {
        lists.showChanged(editing.learn(await api.cloudNotes.mark(await editing.storedId(id))));
      }),

    openVersionHistory: () => setState({ historyOpen: true }),

    restoreCloudNoteVersion: (version: CloudNoteVersion) =>
      attempt("恢复版本失败", async () => {
        const note = getState().currentNote;
        if (!note || !window.confirm("恢复到这个版本？当前内容会自动留在历史记录中。")) return;
        // The question promised the present text a place in the history.
        if (!(await editing.saveIfEdited(note.id))) throw new Error("当前内容尚未保存，未恢复历史版本");
        const restored = await api.cloudNotes.restoreVersion(note.id, version.id);
        await editing.openEdit()?.whenIdle();
        lists.showChanged(editing.learn(restored), note);
        if (editing.isOpen(note.id)) setState({ historyOpen: false });
        toast.success("历史版本已恢复");
      }),
  };
}
