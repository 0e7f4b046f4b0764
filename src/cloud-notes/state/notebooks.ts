import type { CloudNotebook, CloudNotebookGroup } from "common/cloud-notes";
import { replacing } from "common/collections";
import { api } from "@/core/api";
import { createLatest } from "@/core/async";
import type { Editing } from "./editing";
import type { Lists } from "./lists";
import { inDisplayOrder, withGroupMoved, withNotebookMoved } from "./notebook-order";
import type { Opening } from "./opening";
import type { Page } from "./page";
import { DEFAULT_NOTEBOOK } from "./snapshots";

const appending = <Row extends { id: number }>(rows: Row[], row: Row) => [
  ...rows.filter(({ id }) => id !== row.id),
  row,
];

/** Notebooks, their groups and their order. Names come trimmed and not empty. */
export function createNotebookActions(page: Page, lists: Lists, editing: Editing, opening: Opening) {
  const { getState, setState, toast, attempt } = page;
  const { loadCloudNoteList, refreshCloudSidebar } = lists.actions;
  const latestOrder = createLatest();
  let reorders: Promise<unknown> = Promise.resolve();

  const showChange: Page["setState"] = (change) => {
    page.mutationCounter += 1;
    setState(change);
  };

  const saveOpenNoteOf = async ({ name }: CloudNotebook) =>
    getState().currentNote?.notebook !== name || editing.actions.requestCloudSave();

  async function followNotes(from: string, to: string) {
    showChange(({ noteList }) => ({
      noteList: noteList.map((note) => (note.notebook === from ? { ...note, notebook: to } : note)),
    }));
    void loadCloudNoteList();
    const open = getState().currentNote;
    // Asked for, not counted up: a guessed revision could be that of another device's text.
    if (open?.notebook === from) await api.cloudNotes.get(open.id).then(editing.learn, () => {});
  }

  function saveOrder(notebooks: CloudNotebook[], groupList = getState().groupList) {
    const notebookList = inDisplayOrder(notebooks, groupList);
    showChange({ notebookList, groupList });
    const isLatest = latestOrder.begin();
    reorders = reorders.then(() =>
      attempt("笔记本排序失败", async () => {
        try {
          const reply = await api.cloudNotes.reorderNotebooks(
            notebookList.map(({ id, group_id }) => ({ id, group_id })),
            groupList.map(({ id }) => ({ id })),
          );
          if (isLatest()) showChange({ notebookList: reply.notebooks, groupList: reply.notebook_groups });
        } catch (error) {
          if (isLatest()) void refreshCloudSidebar();
          throw error;
        }
      }),
    );
    return reorders;
  }

  return {
    saveOpenNoteOf,

    createNotebook: (name: string, key: string, groupId?: number) =>
      attempt("新建笔记本失败", async () => {
        const selected = getState().notebookList.find(
          (notebook) => notebook.name === getState().activeNotebook,
        );
        const group = groupId ?? selected?.group_id ?? undefined;
        const created = await api.cloudNotes.createNotebook(name, group, key);
        showChange(({ notebookList }) => ({ notebookList: appending(notebookList, created) }));
        opening.selectCloudFilter(created.name, "", false);
        toast.success("笔记本已创建");
      }),

    renameNotebook: (notebook: CloudNotebook, name: string) =>
      attempt("重命名失败", async () => {
        if (name === notebook.name) return;
        if (!(await saveOpenNoteOf(notebook))) return false;
        const renamed = await api.cloudNotes.renameNotebook(notebook.id, name);
        showChange(({ notebookList, activeNotebook }) => ({
          notebookList: replacing(notebookList, renamed),
          activeNotebook: activeNotebook === notebook.name ? renamed.name : activeNotebook,
        }));
        await followNotes(notebook.name, renamed.name);
        toast.success("笔记本已重命名");
      }),

    deleteNotebook: (notebook: CloudNotebook) =>
      attempt("删除笔记本失败", async () => {
        if (!window.confirm(`删除笔记本「${notebook.name}」？其中的笔记会移到“我的笔记”。`)) return;
        if (!(await saveOpenNoteOf(notebook))) return;
        await api.cloudNotes.deleteNotebook(notebook.id);
        showChange(({ notebookList }) => ({
          notebookList: notebookList.filter(({ id }) => id !== notebook.id),
        }));
        if (getState().activeNotebook === notebook.name) opening.selectCloudFilter("", "", false);
        await followNotes(notebook.name, DEFAULT_NOTEBOOK);
        toast.success("笔记本已删除，原有笔记已移入“我的笔记”");
      }),

    createGroup: (name: string, key: string) =>
      attempt("新建分组失败", async () => {
        const group = await api.cloudNotes.createNotebookGroup(name, key);
        showChange(({ groupList }) => ({ groupList: appending(groupList, group) }));
        toast.success("分组已创建");
      }),

    renameGroup: (group: CloudNotebookGroup, name: string) =>
      attempt("编辑分组失败", async () => {
        if (name === group.name) return;
        const renamed = await api.cloudNotes.renameNotebookGroup(group.id, name);
        showChange(({ groupList }) => ({ groupList: replacing(groupList, renamed) }));
        toast.success("分组名称已更新");
      }),

    deleteGroup: (group: CloudNotebookGroup) =>
      attempt("删除分组失败", async () => {
        if (!window.confirm(`删除分组「${group.name}」？其中的笔记本会保留并移到未分组。`)) return;
        await api.cloudNotes.deleteNotebookGroup(group.id);
        page.mutationCounter += 1;
        await refreshCloudSidebar();
        toast.success("分组已删除，笔记本已移到未分组");
      }),

    async moveNotebook(id: number, groupId: number | null, beforeId?: number) {
      const { notebookList } = getState();
      const moved = notebookList.find((notebook) => notebook.id === id);
      if (moved && id !== beforeId)
        await saveOrder(withNotebookMoved(notebookList, moved, groupId, beforeId));
    },

    async moveNotebookGroup(id: number, targetId: number, after: boolean) {
      const groups = withGroupMoved(getState().groupList, id, targetId, after);
      if (groups) await saveOrder(getState().notebookList, groups);
    },
  };
}
