/*
 * Turns the drop of a dragged task into a patch that shows at once and a request that makes it
 * last. Each drop method first ends the drag, then reads the tasks from the page state and leaves
 * early when nothing would change or a rule forbids the move. What remains goes through one shared
 * helper, which shows the patches, sends them and reports by a boolean whether that worked.
 * Success messages, clearing the selection and refetching come after that answer and depend on it.
 */
import { toLocalDateText } from "common/days";
import { bySortOrder } from "common/sort-order";
import { splitCodes } from "common/task-codes";
import type { Todo, TodoList, TodoTag } from "common/tasks";
import { addDays } from "date-fns";
import { api } from "@/core/api";

import { isInInbox } from "../rules/lists";
import { MAX_TODO_DEPTH } from "../rules/options";
import type { TodoSmartView } from "../rules/smart-views";
import type { LoadingService } from "./loading";
import { causeOf, type Page } from "./page";
import { withDescendants } from "./records";
import type { Saving } from "./saving";

/** What dropping a dragged task does. Each ends the drag; the first four take the batch selection along. */
export interface TaskMoves {
  /**
   * Does nothing when every dragged task is in that list already.
   */
  dropTodosOnList(draggedId: number, list: TodoList): Promise<void>;
  /**
   * Tasks that have the tag already are left out; if none remain, a message says so.
   */
  dropTodosOnTag(draggedId: number, tag: Pick<TodoTag, "name">): Promise<void>;
  /** Schedules the tasks; views without a day of their own do nothing. */
  dropTodosOnSmartView(draggedId: number, view: TodoSmartView): Promise<void>;
  /** Null takes the tasks out of their section. */
  dropTodosOnSection(draggedId: number, sectionId: number | null): Promise<void>;
  /** Makes a task a subtask of another, or says why it can't be. */
  nestTodo(draggedId: number, targetId: number): Promise<void>;
  /** Places a task before or after a sibling, or says why it can't be. */
  reorderTodo(draggedId: number, targetId: number, position: "before" | "after"): Promise<void>;
  endDrag(): void;
}

/**
 * The due date that a drop on a view sets, counted in days from today, and the name for the
 * message. A drop on "overdue" schedules for today, and one on "week" for the same weekday a week
 * later. A view that is missing here takes no drops.
 */
const DAYS: Partial<Record<TodoSmartView, { label: string; days: number }>> = {
  today: { label: "今天", days: 0 },
  overdue: { label: "今天", days: 0 },
  tomorrow: { label: "明天", days: 1 },
  week: { label: "未来7天", days: 7 },
};

export function createTaskMoves(
  page: Page,
  { refreshTodoData, whileWriting }: LoadingService,
  saving: Saving,
): TaskMoves {
  const { getState, setState, toast } = page;

  // Leaves batchSelection alone, so the drop methods can call this first and still find the
  // selected tasks.
  const endDrag = () =>
    setState({ draggedTodoId: null, dropTarget: "", dropOverTodoId: null, dropPosition: null });

  /** The selected tasks when the dragged one is among them, else that one alone. */
  function draggedTodos(draggedId: number): Todo[] {
    const { batchSelection, todos } = getState();
    const ids = batchSelection.has(draggedId) ? batchSelection : new Set([draggedId]);
    // Ids that are no longer in the list fall out here, so the result can be empty and callers
    // must cope with that.
    return todos.filter(({ id }) => ids.has(id));
  }

  /** Shows the patches, sends them, and on any failure shows what the server has. */
  async function move(
    patches: ReadonlyMap<number, Partial<Todo>>,
    send: () => Promise<unknown>,
    failure: (error: unknown) => string,
  ): Promise<boolean> {
    // Failures end here: callers get false instead of an exception, and must check it before they
    // report success. The refetch isn't awaited, so the error message doesn't wait for it.
    try {
      await saving.showing(patches, send);
      return true;
    } catch (error) {
      refreshTodoData();
      toast.error(failure(error));
      return false;
    }
  }

  const failed = (action: string) => (error: unknown) => `${action}失败：${causeOf(error)}`;

  /** The same change for all dragged tasks. */
  async function moveAll(todos: Todo[], action: "move" | "setDate", patch: Partial<Todo>, name: string) {
    const ids = todos.map(({ id }) => id);
    // The 0 only satisfies the type: both callers return before this when there are no tasks.
    const [first = 0] = ids;
    const isDone = await move(
      new Map(ids.map((id) => [id, patch])),
      () => (ids.length > 1 ? saving.batch(todos, action, patch) : saving.put(first, patch)),
      failed(name),
    );
    // After a failure the selection stays, so the same drop can be tried again.
    if (isDone) setState({ batchSelection: new Set() });
    return isDone;
  }

  // Counts the ancestors: 0 for a top-level task, 2 for a subtask of a subtask. The set of visited
  // ids also ends the loop if parents ever form a circle.
  function depthOf(todo: Todo): number {
    const { todosById } = getState();
    const above = new Set<number>();
    let parent = todosById.get(todo.parent_id ?? 0);
    while (parent && !above.has(parent.id)) {
      above.add(parent.id);
      parent = todosById.get(parent.parent_id ?? 0);
    }
    return above.size;
  }

  /** A task without a list is in the inbox, as are those of the inbox list. */
  function areInSameList(a: Todo, b: Todo) {
    const { lists } = getState();
    return a.list_id === b.list_id || (isInInbox(a, lists) && isInInbox(b, lists));
  }

  return {
    endDrag,

    async dropTodosOnList(draggedId, list) {
      endDrag();
      const todos = draggedTodos(draggedId);
      // Also true for an empty array, which keeps moveAll from getting one.
      if (todos.every(({ list_id }) => list_id === list.id)) return;
      if (!(await moveAll(todos, "move", { list_id: list.id }, "移动"))) return;
      toast.success(
        todos.length > 1 ? `已将 ${todos.length} 个任务移到「${list.name}」` : `已移到「${list.name}」`,
      );
      await refreshTodoData();
    },

    async dropTodosOnTag(draggedId, { name }) {
      endDrag();
      // Each task keeps its own tags, so the patches differ and go out as one request per task
      // rather than as a batch. Of three dragged tasks, one of which has the tag, two are sent and
      // counted in the message.
      const tagged = draggedTodos(draggedId).flatMap((todo): [number, Partial<Todo>][] => {
        const tags = splitCodes(todo.tags);
        return tags.includes(name) ? [] : [[todo.id, { tags: [...tags, name].join(",") }]];
      });
      if (tagged.length === 0) return toast.info(`任务已有标签「${name}」`);
      const isDone = await move(
        new Map(tagged),
        () => Promise.all(tagged.map(([id, patch]) => saving.put(id, patch))),
        failed("添加标签"),
      );
      if (!isDone) return;
      setState({ batchSelection: new Set() });
      toast.success(
        tagged.length > 1 ? `已为 ${tagged.length} 个任务添加「${name}」` : `已添加标签「${name}」`,
      );
      await refreshTodoData();
    },

    async dropTodosOnSmartView(draggedId, view) {
      endDrag();
      const day = DAYS[view];
      const todos = draggedTodos(draggedId);
      if (!day || todos.length === 0) return;
      const due_date = toLocalDateText(addDays(new Date(), day.days));
      if (!(await moveAll(todos, "setDate", { due_date }, "安排"))) return;
      toast.success(
        todos.length > 1 ? `已将 ${todos.length} 个任务安排到「${day.label}」` : `已安排到「${day.label}」`,
      );
    },

    async dropTodosOnSection(draggedId, sectionId) {
      endDrag();
      const todos = draggedTodos(draggedId);
      // A subtask counts as not there yet even when its section matches, so dropping it still
      // sends the change.
      if (todos.every(({ section_id, parent_id }) => section_id === sectionId && !parent_id)) return;
      const ids = todos.map(({ id }) => id);
      const patch = { section_id: sectionId };
      const isDone = await move(
        new Map(ids.map((id) => [id, patch])),
        () => saving.batch(todos, "setSection", patch),
        (error) => causeOf(error, "移动任务失败"),
      );
      if (isDone) toast.success(sectionId === null ? "任务已移出分区" : "任务已移入分区");
    },

    async nestTodo(draggedId, targetId) {
      endDrag();
      const { todosById, subtasks } = getState();
      const todo = todosById.get(draggedId);
      const target = todosById.get(targetId);
      if (!todo || !target || todo === target) return;
      // A negative id belongs to a task that isn't synced yet, so it can't serve as a parent.
      if (target.id < 0) return toast.info("请等这个任务同步后，再建立子任务层级");
      if (!areInSameList(todo, target)) return toast.info("请先将任务移动到同一清单，再建立子任务层级");
      const family = withDescendants([todo.id], subtasks);
      // Otherwise the task would become its own ancestor.
      if (family.has(target.id)) return toast.info("不能把任务移动到自己的后代任务下");
      const depths = [...family].flatMap((id) => todosById.get(id) ?? []).map(depthOf);
      // The whole family moves along, so its deepest member decides. With the target at depth 1
      // and a top-level task that has one level of subtasks, the deepest ends at 1 + 1 + 1 - 0 =
      // 3.
      if (depthOf(target) + 1 + Math.max(...depths) - depthOf(todo) > MAX_TODO_DEPTH)
        return toast.info(`子任务最多支持 ${MAX_TODO_DEPTH} 层`);

      // The list goes along because two tasks in the inbox can still differ in list_id.
      const patch = { parent_id: target.id, list_id: target.list_id };
      const send = () => saving.put(todo.id, patch);
      if (!(await move(new Map([[todo.id, patch]]), send, failed("建立子任务")))) return;
      toast.success(`已将「${todo.title}」设为子任务`);
      await refreshTodoData();
    },

    async reorderTodo(draggedId, targetId, position) {
      endDrag();
      const { todos, todosById, sortBy } = getState();
      const todo = todosById.get(draggedId);
      const target = todosById.get(targetId);
      if (!todo || !target || todo === target) return;
      if (sortBy !== "order") return toast.info("切换到“自定义”排序后可拖动调整顺序");
      if (todo.parent_id !== target.parent_id || !areInSameList(todo, target))
        return toast.info("跨清单请拖到左侧目标清单");

      // The filter makes a new array, so sorting it leaves the one in the state untouched.
      const order = todos
        .filter(
          (other) => other !== todo && other.parent_id === target.parent_id && areInSameList(other, target),
        )
        .sort(bySortOrder);
      // The dragged task is out of the array already, so the index needs no correction. Moving A
      // after C in A, B, C: C is at 1 in B, C, so A goes in at 2 and gives B, C, A.
      order.splice(order.indexOf(target) + (position === "after" ? 1 : 0), 0, todo);
      // All siblings are renumbered from 0, while the request carries just the ids, in their new
      // order.
      await move(
        new Map(order.map(({ id }, sort_order) => [id, { sort_order }])),
        () => whileWriting(() => api.todos.reorder(order.map(({ id }) => ({ id })))),
        failed("排序"),
      );
    },
  };
}
