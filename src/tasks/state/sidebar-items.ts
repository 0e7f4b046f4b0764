/*
 * Carries out what the user does with lists, folders, tags and smart views in the sidebar. Most
 * writes go through `act`, which sends, applies a local change, reports and reloads. Creating a
 * list and renaming a list or folder merge the server's answer into the state instead. Moving a
 * list between folders is shown first and taken back on failure. The orders of sidebar items and
 * smart views are stored as preferences, without a request from here.
 */
import { toggledSet } from "common/collections";
import { parentTagPath, typedTag } from "common/tag-paths";
import { isSourceTag } from "common/task-codes";
import type { TodoList, TodoListFolder, TodoTag } from "common/tasks";
import { api } from "@/core/api";
import type { TodoSmartView } from "../rules/smart-views";
import type { LoadingService } from "./loading";
import { causeOf, type Page } from "./page";
import { listsIn, moveBeside, readSidebarItemOrder, type SidebarItemKey } from "./sidebar-order";
import type { TasksChange } from "./state";

/**
 * Lists, folders and tags. Each shows its own messages. Creating and renaming close their form when they succeed;
 * a blank name creates nothing and ends a renaming.
 */
export interface SidebarActions {
  /** Opens the new list, so that the next tasks land in it. */
  createList(list: { name: string; color: string; folder_id: number | null }): Promise<void>;
  createFolder(name: string): Promise<void>;
  /** Below the tag named by `tagForm`, if any. */
  createTag(tag: { name: string; color: string }): Promise<void>;
  renameList(listId: number, name: string): Promise<void>;
  renameFolder(folderId: number, name: string): Promise<void>;
  /** `leaf` replaces the last part of the path; the tags below come along. */
  renameTagPath(tag: TodoTag, leaf: string): Promise<void>;
  /**
   * If the list is selected, the view falls back to "all".
   */
  deleteList(list: TodoList): Promise<void>;
  /**
   * Clears the selected tag when it is this one or lies below it.
   */
  deleteTag(tag: TodoTag): Promise<void>;
  /** Deletes the folder; its lists stay. */
  dissolveFolder(folder: TodoListFolder): Promise<void>;

  /** Opens the form, and the folder that the list will be in. */
  openListForm(folderId: number | null): void;
  /** Opens the form, and the tag that the new one will be below. */
  openTagForm(parent: string | null): void;
  toggleFolder(folderId: number): void;
  toggleTag(tag: string): void;
  /** How the folder shows when the page opens; applied at once as well. */
  setFolderDefaultState(folderId: number, state: "open" | "closed"): void;

  moveListOutOfFolder(list: TodoList): Promise<void>;
  /** Places a list beside another one, or last, in a folder or outside (null). False when it failed. */
  moveListToFolder(
    list: TodoList,
    folderId: number | null,
    beside?: { list: TodoList; position: "before" | "after" },
  ): Promise<boolean>;
  /** The folders and the lists outside folders in the user's order. */
  sidebarItemOrder(): SidebarItemKey[];
  /**
   * Stores the new order as a preference and leaves the state alone.
   */
  reorderSidebarItems(dragged: SidebarItemKey, target: SidebarItemKey, position: "before" | "after"): void;
  moveSidebarItemToEdge(dragged: SidebarItemKey, edge: "start" | "end"): void;
  reorderSmartViews(dragged: TodoSmartView, target: TodoSmartView, position?: "before" | "after"): void;
}

/** Marks of where a task came from stand at the tasks alone: as a tag of one's own they would not be seen again. */
function refuseSource(path: string) {
  // The server leaves out blank levels.
  const name = path.replace(/^[\s/]+|[\s/]+$/g, "");
  // Thrown and not shown here: the callers run this inside their `send`, so the message reaches
  // the user the way a failed request does. The trimming comes first, so " /工作/ " is checked and
  // sent as "工作".
  if (isSourceTag(name)) throw new Error(`「${name}」标明任务的来源，请换一个名称`);
  return name;
}

export function createSidebarItems(
  page: Page,
  { refreshTodoData, whileWriting }: LoadingService,
  selectList: (listId: number) => void,
): SidebarActions {
  const { getState, setState, toast, preferences } = page;

  /** Sends a change, then shows the server's state; on failure says so and leaves everything as it was. */
  async function act(action: string, send: () => Promise<unknown>, done: string, after?: () => TasksChange) {
    // Just the write is guarded. An error from the reload at the end would go to the caller, after
    // the success message.
    try {
      await whileWriting(send);
    } catch (error) {
      toast.error(`${action}失败：${causeOf(error)}`);
      return;
    }
    // Runs after the write, so `after` sees the state as it is by then and not as it was at the
    // click.
    if (after) setState(after());
    toast.success(done);
    await refreshTodoData();
  }

  // One JSON text holds the whole order. `sidebarItemOrder` reads it back on every call, so there
  // is no second copy to keep in step.
  const storeItemOrder = (order: SidebarItemKey[]) =>
    preferences.setPrefs({ todoSidebarItemOrder: JSON.stringify(order) });

  const actions: SidebarActions = {
    async createList({ name, ...list }) {
      if (!name.trim()) return;
      // A failure leaves `newNames` alone, so trying again from the same form sends the same key.
      const key = getState().newNames.list?.key;
      try {
        const created = await whileWriting(() => api.todoLists.create({ name: name.trim(), ...list }, key));
        // The list enters the state before it is selected; otherwise `selectedListId` would name
        // an id that `lists` does not have.
        setState(({ lists, newNames }) => ({
          lists: [...lists, created],
          listForm: null,
          newNames: { ...newNames, list: undefined },
        }));
        selectList(created.id);
        toast.success("清单已创建");
      } catch (error) {
        toast.error(`创建清单失败：${causeOf(error)}`);
      }
    },

    async createFolder(name) {
      if (!name.trim()) return;
      const key = getState().newNames.folder?.key;
      const send = () => api.todoListFolders.create({ name: name.trim() }, key);
      // The local change closes the form and clears the typed name. It is skipped on failure, so
      // the user can try again.
      await act("创建文件夹", send, "清单文件夹已创建", () => ({
        folderFormOpen: false,
        newNames: { ...getState().newNames, folder: undefined },
      }));
    },

    async createTag({ name, color }) {
      if (!name.trim()) return;
      const { tagForm, newNames } = getState();
      const parent = tagForm?.parent;
      // Below the parent 工作 the name 周报 becomes 工作/周报; without a parent it stands alone.
      const path = parent ? `${parent}/${typedTag(name)}` : typedTag(name);
      // The check sits inside `send` so that `act` catches a refused name.
      const send = () => api.todoTags.create({ name: refuseSource(path), color }, newNames.tag?.key);
      await act("创建标签", send, "标签已创建", () => ({
        tagForm: null,
        newNames: { ...getState().newNames, tag: undefined },
      }));
    },

    async renameList(listId, name) {
      if (!name.trim()) return setState({ listRename: null });
      try {
        const renamed = await whileWriting(() => api.todoLists.update(listId, { name: name.trim() }));
        // The answer is laid over the list as it is by now, which keeps fields that the answer
        // leaves out. On failure `listRename` stays set, and with it the form.
        setState(({ lists }) => ({
          lists: lists.map((list) => (list.id === listId ? { ...list, ...renamed } : list)),
          listRename: null,
        }));
        toast.success("清单已重命名");
      } catch (error) {
        toast.error(causeOf(error, "清单重命名失败"));
      }
    },

    async renameFolder(folderId, name) {
      if (!name.trim()) return setState({ folderRename: null });
      try {
        const renamed = await whileWriting(() => api.todoListFolders.update(folderId, { name: name.trim() }));
        setState(({ folders }) => ({
          folders: folders.map((folder) => (folder.id === folderId ? { ...folder, ...renamed } : folder)),
          folderRename: null,
        }));
        toast.success("文件夹已重命名");
      } catch (error) {
        toast.error(causeOf(error, "文件夹重命名失败"));
      }
    },

    async renameTagPath({ id, name }, typed) {
      // The field closes before the request, and the failure branch below opens it again with the
      // text as it was typed.
      setState({ tagRename: null });
      const leaf = typedTag(typed);
      if (!leaf) return;
      const parent = parentTagPath(name);
      const path = parent ? `${parent}/${leaf}` : leaf;
      // Swaps the front of a path: with 工作 renamed to 项目, 工作/周报 keeps its "/周报" and becomes 项目/周报.
      // The slash in the test keeps 工作室 out.
      const moved = (tag: string) =>
        tag === name || tag.startsWith(`${name}/`) ? path + tag.slice(name.length) : tag;
      try {
        await whileWriting(() => api.todoTags.update(id, { name: refuseSource(path) }));
      } catch (error) {
        setState({ tagRename: { id, name, value: typed } });
        toast.error(causeOf(error, "标签重命名失败"));
        return;
      }
      // Selection and folded tags move before the reload, so that they already fit the new names
      // when the tags arrive.
      setState(({ selectedTag, collapsedTags }) => ({
        selectedTag: moved(selectedTag),
        collapsedTags: new Set([...collapsedTags].map(moved)),
      }));
      await refreshTodoData();
      toast.success("标签层级已重命名");
    },

    // The selection is looked at after the deletion, so a list opened in the meantime stays open.
    deleteList: ({ id }) =>
      act(
        "删除清单",
        () => api.todoLists.delete(id),
        "清单已删除",
        () => (getState().selectedListId === id ? { selectedListId: null, smartView: "all" } : {}),
      ),

    deleteTag({ id, name }) {
      const isBelow = (tag: string) => tag.startsWith(`${name}/`);
      // Read before the request, while the tags below are still in the state. If no tags are
      // loaded, the shorter message is used.
      const hasChildren = getState().todoTags?.some((tag) => isBelow(tag.name));
      return act(
        "删除标签",
        () => api.todoTags.delete(id),
        hasChildren ? "标签及子标签已删除" : "标签已删除",
        () => {
          const { selectedTag } = getState();
          return selectedTag === name || isBelow(selectedTag) ? { selectedTag: "" } : {};
        },
      );
    },

    dissolveFolder: ({ id }) =>
      act("解散文件夹", () => api.todoListFolders.delete(id), "文件夹已解散，清单已移出"),

    openListForm(folderId) {
      // The false given to `toggledSet` sets the outcome instead of flipping it, so a folder that
      // is open already stays open.
      setState(({ collapsedFolders }) => ({
        listForm: { folderId },
        collapsedFolders:
          folderId === null ? collapsedFolders : toggledSet(collapsedFolders, folderId, false),
      }));
    },
    openTagForm(parent) {
      setState(({ collapsedTags }) => ({
        tagForm: { parent },
        collapsedTags: parent === null ? collapsedTags : toggledSet(collapsedTags, parent, false),
      }));
    },
    toggleFolder: (folderId) =>
      setState(({ collapsedFolders }) => ({ collapsedFolders: toggledSet(collapsedFolders, folderId) })),
    toggleTag: (tag) => setState(({ collapsedTags }) => ({ collapsedTags: toggledSet(collapsedTags, tag) })),

    setFolderDefaultState(folderId, state) {
      const folderDefaultStates = { ...getState().folderDefaultStates, [folderId]: state };
      preferences.setPrefs({ todoFolderDefaultStates: JSON.stringify(folderDefaultStates) });
      // Applied here because `settle` uses the defaults only for folders that are new to the
      // state.
      setState(({ collapsedFolders }) => ({
        folderDefaultStates,
        collapsedFolders: toggledSet(collapsedFolders, folderId, state === "closed"),
        sidebarMenu: null,
      }));
      toast.success(state === "closed" ? "已设为默认收起" : "已设为默认展开");
    },

    moveListOutOfFolder: ({ id }) =>
      act("移出文件夹", () => api.todoLists.update(id, { folder_id: null }), "清单已移出文件夹"),

    async moveListToFolder(list, folderId, beside) {
      // Dropped on itself, a list has nothing to change, which counts as success.
      if (beside?.list.id === list.id) return true;
      const { lists } = getState();
      // Leaves the moved list out, so that places are counted among the others alone and it cannot
      // appear twice.
      const others = (folder: number | null) => listsIn(lists, folder).filter(({ id }) => id !== list.id);
      const group = others(folderId);
      const anchor = group.findIndex(({ id }) => id === beside?.list.id);
      // In 甲, 乙 the place before 乙 is 1 and the place after it 2. A neighbour that is not in the
      // folder gives -1, which ends up as 0, the front. Without a neighbour the list goes last.
      const place = beside ? Math.max(0, anchor + (beside.position === "after" ? 1 : 0)) : group.length;
      group.splice(place, 0, list);

      const changes = new Map<number, Partial<TodoList>>();
      // Numbers a folder from 0 and notes only the lists whose number differs: orders 0, 1, 4 lead
      // to a single change, 4 to 2.
      const number = (order: TodoList[]) => {
        for (const [sort_order, each] of order.entries())
          if (each.sort_order !== sort_order) changes.set(each.id, { sort_order });
      };
      number(group);
      if (list.folder_id !== folderId) {
        number(others(list.folder_id));
        // Merged, because numbering the new folder may already have noted a `sort_order` for this
        // list, and both must go out in one update.
        changes.set(list.id, { ...changes.get(list.id), folder_id: folderId });
      }
      // Shown at once, before the server has agreed. `lists` still holds the old array for the way
      // back.
      setState({
        lists: lists.map((each) => (changes.has(each.id) ? { ...each, ...changes.get(each.id) } : each)),
      });
      try {
        await whileWriting(() =>
          Promise.all([...changes].map(([id, change]) => api.todoLists.update(id, change))),
        );
        return true;
      } catch (error) {
        setState({ lists });
        // The updates go out side by side, so some may have been stored although one failed. The
        // reload fetches what really holds; it is not awaited, so the message does not wait for
        // it.
        refreshTodoData();
        toast.error(`移动清单失败：${causeOf(error)}`);
        return false;
      }
    },

    sidebarItemOrder() {
      const { folders, lists } = getState();
      // Without a stored order the empty list is read, and folders and lists come in their default
      // order.
      return readSidebarItemOrder(preferences.getPref("todoSidebarItemOrder", "[]"), folders, lists);
    },
    reorderSidebarItems(dragged, target, position) {
      storeItemOrder(moveBeside(actions.sidebarItemOrder(), dragged, target, position));
    },
    moveSidebarItemToEdge(dragged, edge) {
      const order = actions.sidebarItemOrder();
      // A key that is no longer in the sidebar would otherwise be stored again.
      if (!order.includes(dragged)) return;
      const rest = order.filter((key) => key !== dragged);
      storeItemOrder(edge === "start" ? [dragged, ...rest] : [...rest, dragged]);
    },
    reorderSmartViews(dragged, target, position = "before") {
      const { smartViewOrder } = getState();
      const order = moveBeside(smartViewOrder, dragged, target, position);
      // Unlike the item order, this one also lives in the state, so both places are written.
      setState({ smartViewOrder: order });
      preferences.setPrefs({ todoSmartViewOrder: JSON.stringify(order) });
    },
  };
  return actions;
}
