import { api, clearRequestCache } from "@/core/api";
import type { LoadingService } from "./loading";
import { splitCreation, type TodoOfflineOp, todoMatchesPatch, withoutSent } from "./offline-ops";
import type { OfflineQueue } from "./offline-queue";
import type { Page } from "./page";
import { conflictingTodo, isRefusal, updateTodoWithConflictRetry } from "./send-update";

const RETRY_MS = 2500;
const SLICE = 6;

const messageOf = (error: unknown) => (error instanceof Error && error.message) || "同步失败，请重试";

export interface Synchronisation {
  /** Sends what waits. Changes that the server refused wait for the user, unless they are included. */
  flushOfflineQueue(includeBlocked?: boolean): Promise<void>;
  /** Settles a refused change in favour of this device. */
  applyLocalChange(op: TodoOfflineOp): Promise<void>;
  /** Settles a refused change in favour of the server, after asking the user. */
  keepServerVersion(op: TodoOfflineOp): Promise<void>;
}

/** Sends the offline queue as soon as there is a network. */
export function openSynchronisation(
  page: Page,
  { refreshTodoData, whileWriting }: LoadingService,
  queue: OfflineQueue,
) {
  const { getState, setState, toast } = page;
  const { change } = queue;
  let running = false;
  let flushing = false;

  async function sendCreation(op: TodoOfflineOp & { kind: "create" }) {
    const { body, sent } = splitCreation(op);
    const created = await api.todos.create(body, op.key);
    change((ops) => withoutSent(ops, sent, created));
    queue.replacePlaceholder(op.tempId, created);
  }

  async function sendUpdate(op: TodoOfflineOp & { kind: "update" }) {
    const answer = await updateTodoWithConflictRetry(op.todoId, op.data).catch((error) => {
      const current = conflictingTodo(error);
      if (current && todoMatchesPatch(current, op.data)) return current;
      throw error;
    });
    change((ops) => withoutSent(ops, op, answer));
    queue.takeTodos([answer]);
  }

  async function sendDeletion(op: TodoOfflineOp & { kind: "delete" }) {
    await api.todos.delete(op.todoId).catch((error) => {
      if (!isRefusal(error) || error.status !== 404) throw error;
    });
    change((ops) => withoutSent(ops, op, null));
  }

  function markSending(keys: Set<string>, isSending: boolean) {
    const isMarked = (op: TodoOfflineOp) => op.kind === "create" && keys.has(op.key);
    if (queue.read().some(isMarked))
      change((ops) => ops.map((op) => (isMarked(op) ? { ...op, isSending } : op)));
  }

  /** How the attempt ended. A change that was taken back meanwhile has no failure. */
  async function send(op: TodoOfflineOp): Promise<"done" | "failed" | "conflict"> {
    try {
      if (op.kind === "create") await sendCreation(op);
      else if (op.kind === "update") await sendUpdate(op);
      else await sendDeletion(op);
      return "done";
    } catch (error) {
      const waiting = queue.read().find(({ key }) => key === op.key);
      if (!waiting) return "failed";
      if (waiting.kind === "create" && waiting.isDropped && isRefusal(error)) {
        change((ops) => ops.filter(({ key }) => key !== op.key));
        return "failed";
      }
      markSending(new Set([op.key]), false);
      const status = isRefusal(error) ? error.status : 0;
      const isBlocked = status >= 400 && status < 500 && status !== 429;
      const current = conflictingTodo(error);
      setState(({ offlineErrors, blockedOpKeys, conflictingTodos }) => ({
        offlineErrors: new Map(offlineErrors).set(op.key, messageOf(error)),
        blockedOpKeys: isBlocked ? new Set(blockedOpKeys).add(op.key) : blockedOpKeys,
        conflictingTodos: current ? new Map(conflictingTodos).set(op.key, current) : conflictingTodos,
      }));
      return status === 409 ? "conflict" : "failed";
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
      markSending(new Set(slice.map(({ key }) => key)), true);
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

  function followOtherTabs({ key }: StorageEvent) {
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
    flushOfflineQueue,

    async applyLocalChange(op: TodoOfflineOp) {
      if (op.kind !== "update") return;
      try {
        await whileWriting(async () => {
          clearRequestCache();
          const current = await api.todos.get(op.todoId);
          const answer = todoMatchesPatch(current, op.data)
            ? current
            : await api.todos.update(op.todoId, { ...op.data, expected_revision: current.revision ?? 1 });
          change((ops) => withoutSent(ops, op, answer));
        });
        await refreshTodoData();
        toast.success("本机修改已同步");
      } catch (error) {
        setState(({ offlineErrors }) => ({
          offlineErrors: new Map(offlineErrors).set(op.key, messageOf(error)),
        }));
      }
    },

    async keepServerVersion(op: TodoOfflineOp) {
      if (!window.confirm("放弃这条尚未同步的本机修改，保留云端版本？")) return;
      change((ops) => ops.filter(({ key }) => key !== op.key));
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
      window.addEventListener("storage", followOtherTabs);
      flush();
      return () => {
        running = false;
        unsubscribe();
        clearInterval(timer);
        window.removeEventListener("online", flush);
        window.removeEventListener("storage", followOtherTabs);
      };
    },
  };
}
