import type { CloudNotebook, CloudNotebookGroup } from "common/cloud-notes";
import type { z } from "zod";
import type { Backend } from "../core/backend";
import type { Collection, Stored } from "../core/data";
import { notFound, Refusal } from "../core/http";
import { defineKind } from "../core/kinds";
import type { notebookOrder } from "./bodies";
import { CLOUD_NOTE, createChangeCounter } from "./records";

interface Placed extends Stored {
  name: string;
  /** Missing until the user has ordered it: it then stands last. */
  position?: number;
}
export interface StoredNotebook extends Placed {
  group_id: number | null;
}
const NOTEBOOK = defineKind<StoredNotebook>("cloud_notebook");
const GROUP = defineKind<Placed>("cloud_notebook_group");

export const DEFAULT_NOTEBOOK = "我的笔记";
export const DAILY_NOTEBOOK = "每日笔记";
const FIXED = [DEFAULT_NOTEBOOK, DAILY_NOTEBOOK];

const LAST = Number.MAX_SAFE_INTEGER;
const inOrder = <T extends Placed>(records: readonly T[]) =>
  records.toSorted((a, b) => (a.position ?? LAST) - (b.position ?? LAST));

const showGroup = ({ id, name }: Placed): CloudNotebookGroup => ({ id, name });

function refuseTaken(others: readonly Placed[], what: string, name: string, own?: number) {
  if (others.some((other) => other.name === name && other.id !== own)) {
    throw new Refusal(400, `已存在同名${what}「${name}」`);
  }
}

function findIn<T extends Placed>(records: Collection<T>, what: string, user: number, id: number) {
  const record = records.get(user, id);
  if (!record) throw notFound(`${what}不存在或已被删除`);
  return record;
}

/** Notebooks and their groups. Notes name their notebook, so a new name goes into each of them. */
export function createNotebooks(backend: Backend) {
  const notebooks = backend.data.collection(NOTEBOOK);
  const groups = backend.data.collection(GROUP);
  const notes = backend.data.collection(CLOUD_NOTE);
  const { counted } = createChangeCounter(backend);

  function addMissing(user: number, names: string[]) {
    const missing = new Set(names);
    for (const { name } of notebooks.list(user)) missing.delete(name);
    if (missing.size === 0) return;
    backend.data.transaction(() => {
      for (const name of missing) notebooks.insert(user, { name, group_id: null });
    });
  }

  function list(user: number) {
    addMissing(user, FIXED);
    return inOrder(notebooks.list(user));
  }

  function shelf(user: number) {
    const counts = new Map<string, number>();
    for (const { notebook, deleted_at } of notes.list(user)) {
      if (!deleted_at) counts.set(notebook, (counts.get(notebook) ?? 0) + 1);
    }
    return {
      notebooks: list(user).map(
        ({ id, name, group_id }): CloudNotebook => ({ id, name, group_id, count: counts.get(name) ?? 0 }),
      ),
      notebook_groups: inOrder(groups.list(user)).map(showGroup),
    };
  }

  const show = (user: number, id: number) => shelf(user).notebooks.find((notebook) => notebook.id === id);

  function findToChange(user: number, id: number) {
    const notebook = findIn(notebooks, "笔记本", user, id);
    if (FIXED.includes(notebook.name)) throw new Refusal(400, `「${notebook.name}」不能重命名或删除`);
    return notebook;
  }

  /** Each revision rises by exactly one: the page does the same to its copies. */
  function moveNotes(user: number, from: string, to: string) {
    for (const note of notes.list(user)) {
      if (note.notebook === from) notes.update(user, note.id, { notebook: to });
    }
  }

  return {
    list,
    shelf,
    /** The name that a note gets when it asks for this one. An unknown notebook is made. */
    provide(user: number, wanted = "") {
      const name = wanted || DEFAULT_NOTEBOOK;
      addMissing(user, [...FIXED, name]);
      return name;
    },
    create: (user: number, name: string, group_id: number | null) =>
      counted(user, () => {
        refuseTaken(list(user), "笔记本", name);
        if (group_id !== null) findIn(groups, "分组", user, group_id);
        return notebooks.insert(user, { name, group_id });
      }),
    rename: (user: number, id: number, name: string) =>
      counted(user, () => {
        const old = findToChange(user, id).name;
        refuseTaken(list(user), "笔记本", name, id);
        notebooks.update(user, id, { name });
        if (name !== old) moveNotes(user, old, name);
        return show(user, id);
      }),
    remove: (user: number, id: number) =>
      counted(user, () => {
        moveNotes(user, findToChange(user, id).name, DEFAULT_NOTEBOOK);
        notebooks.remove(user, id);
      }),
    createGroup: (user: number, name: string) =>
      counted(user, () => {
        refuseTaken(groups.list(user), "分组", name);
        return showGroup(groups.insert(user, { name }));
      }),
    renameGroup: (user: number, id: number, name: string) =>
      counted(user, () => {
        findIn(groups, "分组", user, id);
        refuseTaken(groups.list(user), "分组", name, id);
        return showGroup(groups.update(user, id, { name }));
      }),
    removeGroup: (user: number, id: number) =>
      counted(user, () => {
        groups.remove(user, findIn(groups, "分组", user, id).id);
        for (const notebook of notebooks.list(user)) {
          if (notebook.group_id === id) notebooks.update(user, notebook.id, { group_id: null });
        }
      }),
    /** What the order leaves out, such as a notebook just made on another device, stands last. */
    reorder: (user: number, order: z.output<typeof notebookOrder>) =>
      counted(user, () => {
        for (const { id } of notebooks.list(user)) notebooks.update(user, id, { position: LAST });
        for (const { id } of groups.list(user)) groups.update(user, id, { position: LAST });
        for (const [position, { id }] of order.groups.entries()) {
          groups.update(user, findIn(groups, "分组", user, id).id, { position });
        }
        for (const [position, { id, group_id }] of order.notebooks.entries()) {
          const isFixed = FIXED.includes(findIn(notebooks, "笔记本", user, id).name);
          if (group_id !== null) findIn(groups, "分组", user, group_id);
          notebooks.update(user, id, { position, group_id: isFixed ? null : group_id });
        }
        return shelf(user);
      }),
  };
}
