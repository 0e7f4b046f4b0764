import type { Todo } from "common/tasks";
import { ApiError, api, clearRequestCache, fresh } from "@/core/api";
import { isSameJson } from "@/core/keep-known";
import { guardUnload } from "@/core/saving";
import { type OtherTabWrite, onOtherTabWrite } from "@/core/storage";
import type { LoadingService } from "./loading";
import {
  afterCreation,
  afterUpdate,
  type CreateOp,
  clashingFields,
  hasText,
  isEmpty,
  isNextRevision,
  printsOf,
  type TodoOfflineOp,
  type TodoPatch,
  textsOf,
  todoMatchesPatch,
  type UpdateOp,
} from "./offline-ops";
import type { OfflineQueue } from "./offline-queue";
import { causeOf, type Page } from "./page";
import {
  conflictingTodo,
  isGone,
  isOutOfReach,
  isPassing,
  isRefusal,
  sendDeletion,
  updateTodoWithConflictRetry,
} from "./send-update";

const RETRY_MS = 2500;
const SLICE = 6;

const readAfresh = (todoId: number) => fresh(() => api.todos.get(todoId));

/** The task as the server has it, out of the trash if need be. Rejects with 404 when it is gone for good. */
async function bringBack(todoId: number) {
  try {
    return { todo: await readAfresh(todoId), wasDeleted: false };
  } catch (error) {
    if (!isGone(error)) throw error;
    await api.todos.restore(todoId).catch((failure) => Promise.reject(isGone(failure) ? error : failure));
    return { todo: await readAfresh(todoId), wasDeleted: true };
  }
}

/** Sends the offline queue as soon as there is a network. */
export function createSynchronisation(
  page: Page,
  { refreshTodoData, whileWriting }: Pick<LoadingService, "refreshTodoData" | "whileWriting">,
  queue: OfflineQueue,
) {
  const { getState, setState, toast } = page;
  let running = false;
  let flushing = false;

  async function sendCreation(op: CreateOp) {
    if (!op.mayExist) queue.changeOp(op.key, (waiting) => ({ ...waiting, mayExist: true }));
    const created = await api.todos.create(op.data, op.key);
    queue.keepAnswer(created, op.tempId);
    queue.changeOp(op.key, (waiting) =>
      waiting.kind === "create" ? afterCreation(waiting, created) : waiting,
    );
  }

  function finishUpdate({ key }: UpdateOp, sent: TodoPatch, answer: Todo) {
    queue.keepAnswer(answer);
    queue.changeOp(key, (waiting) =>
      waiting.kind === "update" ? afterUpdate(waiting, sent, answer) : waiting,
    );
  }

  async function sendUpdate(op: UpdateOp) {
    const { todoId, data, attempts = [] } = op;
    const prints = printsOf(data);
    if (!attempts.some((earlier) => isSameJson(earlier, prints)))
      queue.changeOp(op.key, (waiting) => ({ ...waiting, attempts: [...attempts, prints] }));
    try {
      finishUpdate(op, data, await updateTodoWithConflictRetry(todoId, data));
    } catch (error) {
      const current = conflictingTodo(error);
      if (!current) throw error;
      const isOwn = (earlier: typeof prints) => isSameJson(earlier, printsOf(current, Object.keys(earlier)));
      if (todoMatchesPatch(current, data)) finishUpdate(op, data, current);
      // What it met came from here. The rest of the change goes on from there.
      else if (isNextRevision(current, data) && attempts.some(isOwn))
        finishUpdate(op, { ...current, expected_revision: data.expected_revision }, current);
      else throw error;
    }
  }

  /** Puts a change in the place of what the user was shown, and of nothing that has come since. */
  async function forceUpdate(op: UpdateOp) {
    const shown = getState().conflictingTodos.get(op.key);
    const { todo: current, wasDeleted } = await bringBack(op.todoId);
    // To delete a task and to bring it back are two changes.
    const known = (op.data.expected_revision ?? 1) + (wasDeleted ? 2 : 0);
    const isNews = shown ? !isEmpty(clashingFields(shown, current, op.data)) : current.revision > known;
    if (isNews && !todoMatchesPatch(current, op.data))
      throw new ApiError("云端又有新的修改，请核对后再选择", { status: 409, current });
    const patch = { ...op.data, expected_revision: current.revision };
    const answer = todoMatchesPatch(current, patch) ? current : await api.todos.update(op.todoId, patch);
    finishUpdate(op, patch, answer);
  }

  /** Text whose task is gone for good, or no longer the user's to change, becomes a task of its own. */
  async function saveAsOwn({ key, title, data, version }: UpdateOp) {
    const { local_description, ...texts } = textsOf(data);
    const description = local_description ?? texts.description;
    // The change may have the key under which the task itself was made.
    await api.todos.create({ title, ...texts, description }, `copy:${key}`);
    // What was typed meanwhile goes on waiting.
    queue.changeOp(key, (waiting) => (waiting.version === version ? null : waiting));
  }

  /** A subtask whose parent is gone for good becomes a task of its own. */
  async function forceCreation(op: CreateOp) {
    const parent = op.data.parent_id
      ? await bringBack(op.data.parent_id).catch((error) => (isGone(error) ? null : Promise.reject(error)))
      : null;
    await sendCreation({ ...op, data: { ...op.data, parent_id: parent?.todo.id ?? null } });
  }

  function noteFailure(key: string, error: unknown, isBlocked: boolean) {
    const current = conflictingTodo(error);
    setState(({ offlineErrors, blockedOpKeys, conflictingTodos }) => ({
      offlineErrors: new Map(offlineErrors).set(key, causeOf(error, "同步失败，请重试")),
      blockedOpKeys: isBlocked ? new Set(blockedOpKeys).add(key) : blockedOpKeys,
      conflictingTodos: current ? new Map(conflictingTodos).set(key, current) : conflictingTodos,
    }));
  }

  /** How the attempt ended. A change that was taken back meanwhile has no failure. */
  async function send(op: TodoOfflineOp): Promise<"done" | "failed" | "conflict"> {
    try {
      if (op.kind === "create") await sendCreation(op);
      else if (op.kind === "update") await sendUpdate(op);
      else {
        await sendDeletion(op.todoId);
        queue.changeOp(op.key, () => null);
      }
      return "done";
    } catch (error) {
      const status = isRefusal(error) ? error.status : 0;
      const isBlocked = status >= 400 && !isPassing(status);
      // The server would have known the task again, so it has none.
      if (isBlocked && op.kind === "create")
        queue.changeOp(op.key, (waiting) =>
          waiting.kind === "create" && waiting.isDropped ? null : { ...waiting, mayExist: false },
        );
      if (!queue.read().some(({ key }) => key === op.key)) return "failed";
      noteFailure(op.key, error, isBlocked);
      // The user has to hear of text whose task was deleted elsewhere or taken from them, as of any conflict.
      const isHomeless =
        op.kind === "create"
          ? status === 400 && !!op.data.parent_id
          : op.kind === "update" && isOutOfReach(error) && hasText(op.data);
      return status === 409 || isHomeless ? "conflict" : "failed";
    }
  }

  async function sendAll(includeBlocked: boolean) {
    const failed = new Set<string>();
    const outcomes: string[] = [];
    /** Read anew for each slice: another tab may have sent some, and others may have changed. */
    const nextSlice = () => {
      const { blockedOpKeys } = getState();
      return queue
        .read()
        .filter(({ key }) => !failed.has(key) && (includeBlocked || !blockedOpKeys.has(key)))
        .slice(0, SLICE);
    };
    const mayGoOn = () => running && navigator.onLine && page.isSignedIn();
    for (let slice = nextSlice(); slice.length > 0 && mayGoOn(); slice = nextSlice()) {
      const ends = await whileWriting(() => Promise.all(slice.map(send)));
      outcomes.push(...ends);
      for (const [index, { key }] of slice.entries()) if (ends[index] !== "done") failed.add(key);
    }
    if (!running) return;
    if (outcomes.includes("done")) {
      toast.success("离线任务已同步");
      await refreshTodoData();
    }
    if (outcomes.includes("conflict")) {
      toast.error("离线修改与云端版本冲突，请点击云朵查看");
      setState({ pendingPanelOpen: true });
    }
  }

  /** One tab at a time sends. Without `patience` it gives way to another one. */
  async function alone(work: () => Promise<void>, patience: boolean) {
    if (!navigator.locks) return work();
    await navigator.locks.request(queue.name, { ifAvailable: !patience }, async (lock) => {
      if (lock) await work();
    });
  }

  async function flushOfflineQueue(includeBlocked = false) {
    if (!running || flushing || !navigator.onLine || getState().offlineOps.length === 0) return;
    flushing = true;
    try {
      await alone(() => sendAll(includeBlocked), includeBlocked);
    } finally {
      flushing = false;
    }
  }

  /** Typed text that is being tried again. Without a network, or once refused, waiting for it would not end. */
  function isSendingText() {
    const { offlineOps, blockedOpKeys } = getState();
    const isSent = (op: TodoOfflineOp) =>
      op.kind === "update" && hasText(op.data) && !blockedOpKeys.has(op.key);
    return navigator.onLine && offlineOps.some(isSent);
  }

  function followOtherTabs({ key }: OtherTabWrite) {
    if (key !== null && key !== queue.name) return;
    const before = getState().offlineOps;
    queue.showStored();
    const waiting = new Set(getState().offlineOps.map((op) => op.key));
    if (before.every((op) => waiting.has(op.key))) return;
    // What the other tab has sent is not in this tab's cached answers.
    clearRequestCache();
    refreshTodoData();
  }

  return {
    /** Sends what waits. Changes that the server refused wait for the user, unless they are included. */
    flushOfflineQueue,

    /** Settles a refused change in favour of this device. A task that was deleted elsewhere comes back for it. */
    async applyLocalChange(op: TodoOfflineOp) {
      if (op.kind === "delete") return;
      let message = "本机修改已同步";
      const force = (change: UpdateOp) =>
        forceUpdate(change).catch((error) => {
          if (!isOutOfReach(error) || !hasText(change.data)) throw error;
          message = "原任务已不能修改，写下的内容已存为新任务";
          return saveAsOwn(change);
        });
      try {
        await whileWriting(() => (op.kind === "create" ? forceCreation(op) : force(op)));
        await refreshTodoData();
        toast.success(message);
      } catch (error) {
        noteFailure(op.key, error, true);
      }
    },

    /** Settles a refused change in favour of the server, after asking the user. */
    async keepServerVersion({ key }: TodoOfflineOp) {
      if (!window.confirm("放弃这条尚未同步的本机修改，保留云端版本？")) return;
      const theirs = getState().conflictingTodos.get(key);
      queue.changeOp(key, () => null);
      if (theirs) queue.takeTodos([theirs]);
      clearRequestCache();
      await refreshTodoData();
    },

    /** Sends what waits, and what will, until the returned function is called. */
    startSynchronisation() {
      running = true;
      queue.showStored();
      const flush = () => void flushOfflineQueue();
      const timer = setInterval(() => !document.hidden && flush(), RETRY_MS);
      const unsubscribe = page.subscribe((state, before) => {
        if (state.offlineOps !== before.offlineOps) flush();
      });
      window.addEventListener("online", flush);
      const stopFollowing = onOtherTabWrite(followOtherTabs);
      const stopGuarding = guardUnload(isSendingText);
      flush();
      return () => {
        running = false;
        unsubscribe();
        clearInterval(timer);
        window.removeEventListener("online", flush);
        stopFollowing();
        stopGuarding();
      };
    },
  };
}
