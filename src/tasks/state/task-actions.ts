import { priorityOf, splitCodes } from "common/task-codes";
import type { Todo } from "common/tasks";
import { api } from "@/core/api";
import { keptText } from "../quick-add/kept-text";
import { findInboxList } from "../rules/lists";
import type { LoadingService } from "./loading";
import { differingFields, fieldsOf, hasText, isEmpty, type TodoPatch } from "./offline-ops";
import type { OfflineQueue } from "./offline-queue";
import { causeOf, type Page } from "./page";
import type { KeptAfter, Saving } from "./saving";
import { isPassing } from "./send-update";
import { createTaskDrafts, type TaskDraft } from "./task-drafts";

/** Actions on one task. Each shows its own messages; without a network the change is kept and sent later. */
export interface TaskActions {
  toggleTodoAbandoned(todo: Todo): Promise<void>;
  toggleTodoPinned(todo: Todo): Promise<void>;
  /**
   * Saves changed fields. Shows them at once, and puts them back with a message when the server refuses. With `silent`,
   * for typed text, it shows nothing before the answer and rejects with the refusal. `from` is the task that was
   * changed, as it was before.
   */
  updateTodo(todoId: number, patch: TodoPatch, options?: { silent?: boolean; from?: Todo }): Promise<void>;
  /** The form in which the task is being edited, here and in the detail panel. */
  draftOf(todo: Todo): TaskDraft;
  /** Gives a task the title that was typed into its row. `todo` is the task as its field opened. */
  renameTodo(todo: Todo, title: string): Promise<void>;
  deleteTodo(todoId: number): Promise<void>;
  duplicateTodo(todoId: number): Promise<void>;
  addSubtask(parentId: number, title: string): Promise<void>;
  /** Lifts a subtask one level. */
  promoteTodo(todo: Todo): Promise<void>;
  /** `label` names the day in the message: "今天", "无日期". */
  setTodoDueDate(todo: Todo, date: string | null, label: string): Promise<void>;
  moveTodoToList(todo: Todo, listId: number): Promise<void>;
  addTagToTodo(todo: Todo, tag: string): Promise<void>;
}

/** What the user reads, each in full but for the failure: "置顶" gives "置顶失败：…". */
interface ActionTexts {
  done: string;
  kept: string;
  failed: string;
}

/** Typed text outlasts the task's deletion elsewhere, and a server that is away. Above 500 it was not reached. */
const isKeptText: KeptAfter = ({ status }) => status === 404 || status > 500;

export function createTaskActions(
  page: Page,
  { refreshTodoData, whileWriting }: LoadingService,
  queue: OfflineQueue,
  saving: Saving,
): TaskActions {
  const { getState, setState, toast } = page;
  const closeMenu = () => setState({ taskMenu: null });
  const failed = (action: string, error: unknown) => toast.error(`${action}失败：${causeOf(error)}`);

  /** A whole action that wins over changes made elsewhere. False when the server refused. */
  async function change({ id }: Todo, patch: Partial<Todo>, texts: ActionTexts) {
    try {
      const save = () => saving.save(id, patch, { guarded: false });
      const answer = await saving.showing(new Map([[queue.currentId(id), patch]]), save);
      toast.success(answer ? texts.done : texts.kept);
      return true;
    } catch (error) {
      failed(texts.failed, error);
      return false;
    }
  }

  const updateTodo: TaskActions["updateTodo"] = async (todoId, patch, { silent = false, from } = {}) => {
    const before = from ?? saving.find(todoId);
    // The panel gives its whole form. Sent later, the untouched fields would undo what was changed elsewhere.
    const changes = before ? differingFields(before, patch) : fieldsOf(patch);
    const save = () =>
      saving.save(
        todoId,
        { ...changes, repeat_scope: patch.repeat_scope },
        { before, keptAfter: silent && hasText(changes) ? isKeptText : undefined },
      );
    try {
      const answer = await (silent
        ? save()
        : saving.showing(new Map([[queue.currentId(todoId), changes]]), save));
      const gaveWay = answer && differingFields(answer, changes);
      if (gaveWay && !isEmpty(gaveWay)) {
        refreshTodoData();
        toast.error("任务已在其他设备更新，已重新加载最新内容");
      } else if (!silent) toast.success(answer ? "任务已更新" : "修改已离线保存");
    } catch (error) {
      if (silent) throw error;
      failed("更新", error);
    }
  };

  const draftOf = createTaskDrafts(page, queue, saving, updateTodo);

  async function restore(todoId: number) {
    try {
      await whileWriting(() => api.todos.restore(todoId));
      await refreshTodoData();
    } catch (error) {
      failed("撤销", error);
    }
  }

  return {
    async toggleTodoAbandoned(todo) {
      const abandoned = !todo.abandoned;
      const isDone = await change(todo, abandoned ? { abandoned, completed: false } : { abandoned }, {
        done: abandoned ? "已标记为不做" : "已恢复为待办",
        kept: "任务状态已离线保存",
        failed: "状态更新",
      });
      // The next one of its series has come.
      if (isDone && abandoned && todo.repeat_rule) refreshTodoData();
    },

    async toggleTodoPinned(todo) {
      const pinned = !todo.pinned;
      const done = pinned ? "任务已置顶" : "已取消置顶";
      await change(todo, { pinned }, { done, kept: "置顶状态已离线保存", failed: "置顶" });
    },

    updateTodo,
    draftOf,

    async renameTodo(todo, title) {
      const { draft, scope } = draftOf(todo);
      // What is typed into a row is meant for the whole series.
      scope.setState({ repeatScope: "series" });
      draft.edit({ title }, { title: todo.title });
      const saved = draft.leave();
      try {
        await saving.showing(new Map([[queue.currentId(todo.id), { title }]]), () => saved);
        toast.success(queue.isWaiting(queue.currentId(todo.id)) ? "修改已离线保存" : "任务已更新");
      } catch (error) {
        failed("更新", error);
      }
    },

    async deleteTodo(todoId) {
      const todo = saving.find(todoId);
      if (!todo) return;
      try {
        if (await saving.hiding([todo.id], () => saving.remove(todo))) {
          refreshTodoData();
          toast.success("任务已删除", { label: "撤销", onClick: () => restore(queue.currentId(todo.id)) });
        } else if (todo.id > 0) toast.success("删除操作已离线保存");
      } catch (error) {
        failed("删除", error);
      }
    },

    async duplicateTodo(todoId) {
      const todo = saving.find(todoId);
      if (!todo) return;
      const { description, importance, urgency, due_date, due_time, list_id, repeat_rule, reminder, tags } =
        todo;
      try {
        await whileWriting(() =>
          api.todos.create({
            title: `${todo.title} (复制)`,
            description,
            priority: priorityOf(importance, urgency),
            importance,
            urgency,
            due_date,
            due_time,
            list_id,
            repeat_rule,
            reminder,
            tags,
          }),
        );
        await refreshTodoData();
        toast.success("任务已复制");
      } catch (error) {
        failed("复制", error);
      }
    },

    async addSubtask(parentId, title) {
      const { todosById, quickAddListId, lists } = getState();
      const id = queue.currentId(parentId);
      const list_id = todosById.get(id)?.list_id ?? quickAddListId ?? findInboxList(lists)?.id ?? null;
      try {
        const created = await saving.create(
          { title, parent_id: id, priority: "none", importance: "low", urgency: "low", list_id },
          // 400 is the answer when the parent was deleted elsewhere.
          ({ status }) => status === 400 || isPassing(status),
        );
        if (created) await refreshTodoData();
        else toast.success("已离线保存，联网后自动同步");
      } catch (error) {
        // Back into its field, beside what was typed there since.
        const kept = keptText(page.userId, parentId);
        kept.keep([title, kept.read()].filter(Boolean).join(" "));
        failed("添加子任务", error);
      }
    },

    async promoteTodo(todo) {
      const parent_id = getState().todosById.get(todo.parent_id ?? 0)?.parent_id ?? null;
      try {
        await saving.showing(new Map([[todo.id, { parent_id }]]), () => saving.put(todo.id, { parent_id }));
        toast.success(parent_id ? "已提升一级" : "已提升为主任务");
        await refreshTodoData();
      } catch (error) {
        failed("提升", error);
      }
    },

    async setTodoDueDate(todo, date, label) {
      closeMenu();
      await change(
        todo,
        { due_date: date },
        { done: `已设为${label}`, kept: `排期已离线保存：${label}`, failed: "排期" },
      );
    },

    async moveTodoToList(todo, listId) {
      const list = getState().lists.find(({ id }) => id === listId);
      if (!list || todo.list_id === listId) return;
      closeMenu();
      const texts = {
        done: `已移到「${list.name}」`,
        kept: `移动已离线保存：「${list.name}」`,
        failed: "移动",
      };
      if (await change(todo, { list_id: listId }, texts)) refreshTodoData();
    },

    async addTagToTodo(todo, tag) {
      const tags = splitCodes(todo.tags);
      if (!tag || tags.includes(tag)) return;
      closeMenu();
      const texts = { done: `已添加标签「${tag}」`, kept: `标签已离线保存：「${tag}」`, failed: "添加标签" };
      if (await change(todo, { tags: [...tags, tag].join(",") }, texts)) refreshTodoData();
    },
  };
}
