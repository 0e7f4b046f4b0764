import type { QuadrantKey, Todo } from "common/tasks";
import { createStore } from "zustand/vanilla";
import { api } from "@/core/api";
import { createLatest } from "@/core/async";
import { keepKnown } from "@/core/keep-known";
import type { ToastContext } from "@/core/ui";
import { causeOf } from "../state/page";
import { flatTodos, patchTodos, type TodoPatches } from "../state/records";
import { belongsInMatrix, MATRIX_QUADRANTS } from "./quadrant-tasks";

interface MatrixState {
  /** None before the first answer. */
  todos: Todo[] | undefined;
  /** Why there are none. */
  failure: string;
  draggedTodoId: number | null;
  /** The focus follows this task into its new quadrant. */
  followedTodoId: number | null;
}

interface Change {
  patch: Partial<Todo>;
  /** Said when it is done; nothing is said without it. */
  done?: string;
  /** The name of the action, for when it fails. */
  action: string;
}

export function createMatrix(toast: Pick<ToastContext, "success" | "error">) {
  const store = createStore<MatrixState>(() => ({
    todos: undefined,
    failure: "",
    draggedTodoId: null,
    followedTodoId: null,
  }));
  const { getState, setState } = store;
  const loads = createLatest();
  /** The tasks as the server has them. The page shows them with the changes that are on their way, oldest first. */
  let known: Todo[] = [];
  let underWay: TodoPatches[] = [];
  /** The server may know more than the page shows. */
  let outdated = true;
  let lastSent: Promise<unknown> = Promise.resolve();

  async function load() {
    const isLatest = loads.begin();
    setState({ failure: "" });
    try {
      const answer = flatTodos(await api.todos.list()).filter(belongsInMatrix);
      if (!isLatest()) return;
      outdated = false;
      known = keepKnown(known, answer);
      show();
    } catch (error) {
      if (!isLatest()) return;
      outdated = false;
      if (getState().todos) toast.error(`刷新失败：${causeOf(error)}`);
      else setState({ failure: causeOf(error) });
    }
  }

  const show = () => setState({ todos: underWay.reduce(patchTodos, known) });

  /** Shows a change at once, sends it after those before it, and takes it back when it fails. */
  async function change(todo: Todo, { patch, done, action }: Change) {
    const patches: TodoPatches = new Map([[todo.id, patch]]);
    // An answer on its way does not know of this change.
    loads.cancel();
    underWay = [...underWay, patches];
    show();
    const sent = lastSent.then(() => api.todos.update(todo.id, patch));
    lastSent = sent.catch(() => {});
    /** The user has made it otherwise since, and hears of that alone. */
    const isOvertaken = () =>
      underWay.some((later) => Object.keys(patch).some((field) => field in (later.get(todo.id) ?? {})));
    const settle = () => {
      underWay = underWay.filter((each) => each !== patches);
      show();
    };
    try {
      await sent;
      outdated = true;
      known = patchTodos(known, patches);
      settle();
      if (done && !isOvertaken()) toast.success(done);
    } catch (error) {
      settle();
      if (!isOvertaken()) toast.error(`${action}失败：${causeOf(error)}`);
    }
    if (underWay.length === 0 && outdated) load();
  }

  return {
    ...store,
    load,
    moveTodo(todoId: number, key: QuadrantKey) {
      setState({ draggedTodoId: null });
      const todo = getState().todos?.find(({ id }) => id === todoId);
      const quadrant = MATRIX_QUADRANTS.find((each) => each.key === key);
      if (!todo || !quadrant || `${todo.importance}-${todo.urgency}` === key) return;
      const [importance, urgency] = key.split("-") as [Todo["importance"], Todo["urgency"]];
      change(todo, {
        patch: { importance, urgency },
        done: `已移动到${quadrant.title}`,
        action: "移动",
      });
    },
    toggleTodo(todo: Todo) {
      const completed = !todo.completed;
      change(todo, {
        patch: { completed },
        done: completed ? "任务已完成" : undefined,
        action: completed ? "完成" : "恢复",
      });
    },
  };
}

export type Matrix = ReturnType<typeof createMatrix>;
