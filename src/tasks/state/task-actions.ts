import { priorityOf, splitCodes } from "common/task-codes";
import type { Todo } from "common/tasks";
import { api } from "@/core/api";
import { findInboxList } from "../rules/lists";
import type { LoadingService } from "./loading";
import { fieldsOf, type TodoPatch } from "./offline-ops";
import { newOpKey, type OfflineQueue } from "./offline-queue";
import { causeOf, type Page } from "./page";
import { flatTodos, withDescendants } from "./records";
import type { Saving } from "./saving";
import { conflictingTodo, isRefusal } from "./send-update";

/** Actions on one task. Each shows its own messages; without a network the change is kept and sent later. */
export interface TaskActions {
  /**
   * Creates a task and puts it first. Without a network it gives a task with a negative id that waits in the offline
   * queue. Rejects when the server refuses; says nothing itself.
   */
  addTodo(body: Partial<Todo>): Promise<Todo>;
  toggleTodoAbandoned(todo: Todo): Promise<void>;
  toggleTodoPinned(todo: Todo): Promise<void>;
  /**
   * Saves changed fields. Shows them at once, and puts them back with a message when the server refuses. With `silent`,
   * for the detail panel, it shows nothing before the answer and rejects with the refusal.
   */
  updateTodo(todoId: number, patch: TodoPatch, options?: { silent?: boolean }): Promise<void>;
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

export function openTaskActions(
  page: Page,
  { refreshTodoData, whileWriting }: LoadingService,
  queue: OfflineQueue,
  saving: Saving,
): TaskActions {
  const { getState, setState, toast } = page;
  const closeMenu = () => setState({ taskMenu: null });
  const failed = (action: string, error: unknown) => toast.error(`${action}失败：${causeOf(error)}`);

  /** Changed elsewhere, but not in the fields of the patch: then the change can simply be made again. */
  function isFieldConflict(before: Todo, current: Todo, patch: TodoPatch) {
    const fields = Object.keys(fieldsOf(patch)) as (keyof Todo)[];
    return fields.some((field) => current[field] !== before[field] && current[field] !== patch[field]);
  }

  /** False when the deletion has to wait for the network, or for a change that waits already. */
  const sendDeletion = (todoId: number) =>
    saving.inTurn([todoId], async () => {
      const id = queue.currentId(todoId);
      if (queue.isWaiting(id)) return false;
      try {
        await api.todos.delete(id);
      } catch (error) {
        if (!isRefusal(error)) return false;
        if (error.status !== 404) throw error;
      }
      return true;
    });

  async function restore(todoId: number) {
    try {
      await whileWriting(() => api.todos.restore(todoId));
      await refreshTodoData();
    } catch (error) {
      failed("撤销", error);
    }
  }

  return {
    async addTodo(body) {
      const key = newOpKey();
      try {
        const [created] = flatTodos([await whileWriting(() => api.todos.create(body, key))]);
        if (!created) throw new Error("服务返回的数据格式异常，请刷新页面后重试");
        setState(({ todos }) => ({ todos: [created, ...todos.filter(({ id }) => id !== created.id)] }));
        return created;
      } catch (error) {
        if (isRefusal(error)) throw error;
        const smallest = Math.min(...getState().todos.map(({ id }) => id));
        const tempId = Math.min(-Date.now(), smallest - 1);
        queue.enqueueOfflineOp({
          key,
          kind: "create",
          tempId,
          data: body,
          queuedAt: new Date().toISOString(),
        });
        return getState().todosById.get(tempId) as Todo;
      }
    },

    async toggleTodoAbandoned(todo) {
      const abandoned = !todo.abandoned;
      await saving.change(todo, abandoned ? { abandoned, completed: false } : { abandoned }, {
        done: abandoned ? "已标记为不做" : "已恢复为待办",
        kept: "任务状态已离线保存",
        failed: "状态更新",
      });
    },

    async toggleTodoPinned(todo) {
      const pinned = !todo.pinned;
      const done = pinned ? "任务已置顶" : "已取消置顶";
      await saving.change(todo, { pinned }, { done, kept: "置顶状态已离线保存", failed: "置顶" });
    },

    async updateTodo(todoId, patch, { silent = false } = {}) {
      const before = getState().todosById.get(queue.currentId(todoId));
      const takeBack = silent || !before ? () => {} : saving.show(new Map([[before.id, fieldsOf(patch)]]));
      const save = () => saving.save(todoId, patch);
      try {
        const answer = await save().catch((error) => {
          const current = conflictingTodo(error);
          if (!current || silent || !before || isFieldConflict(before, current, patch)) throw error;
          queue.takeTodos([{ ...current, ...fieldsOf(patch) }]);
          return save();
        });
        if (!silent) toast.success(answer ? "任务已更新" : "修改已离线保存");
      } catch (error) {
        takeBack();
        const current = conflictingTodo(error);
        if (current) {
          queue.takeTodos([current]);
          refreshTodoData();
          toast.error("任务已在其他设备更新，已重新加载最新内容");
        } else if (!silent) failed("更新", error);
        if (silent) throw error;
      }
    },

    async deleteTodo(todoId) {
      const id = queue.currentId(todoId);
      const { subtasks, selectedTodoId } = getState();
      const gone = withDescendants([id], subtasks);
      const bringBack = saving.hide(gone);
      if (selectedTodoId !== null && gone.has(selectedTodoId)) setState({ selectedTodoId: null });
      try {
        const isSent = await sendDeletion(id);
        queue.dropOpsOf(gone);
        if (isSent) {
          refreshTodoData();
          toast.success("任务已删除", { label: "撤销", onClick: () => restore(id) });
        } else if (id > 0) {
          queue.queueDeletion(id);
          toast.success("删除操作已离线保存");
        }
      } catch (error) {
        bringBack();
        failed("删除", error);
      }
    },

    async duplicateTodo(todoId) {
      const todo = getState().todosById.get(queue.currentId(todoId));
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
        await whileWriting(() =>
          api.todos.create({
            title,
            parent_id: id,
            priority: "none",
            importance: "low",
            urgency: "low",
            list_id,
          }),
        );
        await refreshTodoData();
      } catch (error) {
        failed("添加子任务", error);
      }
    },

    async promoteTodo(todo) {
      const parent_id = getState().todosById.get(todo.parent_id ?? 0)?.parent_id ?? null;
      const takeBack = saving.show(new Map([[todo.id, { parent_id }]]));
      try {
        await saving.put(todo.id, { parent_id });
        toast.success(parent_id ? "已提升一级" : "已提升为主任务");
        await refreshTodoData();
      } catch (error) {
        takeBack();
        failed("提升", error);
      }
    },

    async setTodoDueDate(todo, date, label) {
      closeMenu();
      await saving.change(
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
      if (await saving.change(todo, { list_id: listId }, texts)) refreshTodoData();
    },

    async addTagToTodo(todo, tag) {
      const tags = splitCodes(todo.tags);
      if (!tag || tags.includes(tag)) return;
      closeMenu();
      const texts = { done: `已添加标签「${tag}」`, kept: `标签已离线保存：「${tag}」`, failed: "添加标签" };
      if (await saving.change(todo, { tags: [...tags, tag].join(",") }, texts)) refreshTodoData();
    },
  };
}
