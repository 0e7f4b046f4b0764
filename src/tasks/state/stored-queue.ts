import { parseJson, parseJsonList } from "common/json";
import type { Todo } from "common/tasks";
import { CACHE_LIFETIME_MS } from "@/core/api";
import { localStore } from "@/core/storage";
import type { TodoOfflineOp } from "./offline-ops";

/** A task as the server answered to a change; a new one with the id that it had before. */
interface SentTodo {
  todo: Todo;
  tempId?: number;
  /** When it was kept. */
  at?: number;
}

const MOST_SENT = 50;
/** Long descriptions must not take the queue's room. */
const MOST_SENT_CHARACTERS = 200_000;

/**
 * The offline queue of one user, which all tabs share. Tabs see each other's writes a moment late, so of two that
 * rewrite the list at once one is undone. Each change therefore also stands under a name of its own until it is sent.
 */
export function createStoredQueue(userId: number) {
  const key = `kelvadore:todo-offline:${userId}`;
  const copyPrefix = `kelvadore:todo-offline-copy:${userId}:`;
  const copyName = (op: TodoOfflineOp) => `${copyPrefix}${op.key}:${op.version ?? 0}`;
  let seen = "";
  /** Without room in the storage it lives on here alone. */
  let ops: TodoOfflineOp[] = [];

  function look() {
    const copies = localStore.keys(copyPrefix).sort();
    const text = localStore.read(key);
    return { copies, text, state: `${copies}${text}` };
  }

  function read(): TodoOfflineOp[] {
    const { copies, text, state } = look();
    if (state === seen) return ops;
    seen = state;
    const latest = new Map((parseJsonList(text) as TodoOfflineOp[]).map((op) => [op.key, op]));
    const listed = new Set([...latest.values()].map(copyName));
    for (const name of copies) {
      const copy = !listed.has(name) && (parseJson(localStore.read(name)) as TodoOfflineOp | null);
      if (!copy) continue;
      const known = latest.get(copy.key);
      if (!known || (known.version ?? 0) < (copy.version ?? 0)) latest.set(copy.key, copy);
    }
    ops = [...latest.values()];
    return ops;
  }

  /** False when there was no room. */
  function write(next: TodoOfflineOp[]) {
    const copies = new Set(look().copies);
    const wanted = new Map(next.map((op) => [copyName(op), op]));
    for (const [name, op] of wanted) if (!copies.has(name)) localStore.writeJson(name, op);
    for (const name of copies) if (!wanted.has(name)) localStore.remove(name);
    const isStored = localStore.writeJson(key, next);
    ops = next;
    seen = look().state;
    return isStored;
  }

  return { key, read, write };
}

/** The latest answers. A tab that cannot load goes on from them: its snapshot may be older, or another tab's. */
export function createSentTodos(userId: number) {
  const key = `kelvadore:todo-sent:${userId}`;
  let seen: string | null = null;
  let sent: SentTodo[] = [];

  function read() {
    const text = localStore.read(key);
    if (text !== seen) sent = parseJsonList(text) as SentTodo[];
    seen = text;
    return sent;
  }

  function keep({ subtasks: _, ...todo }: Todo, tempId?: number) {
    const earlier = read().find((entry) => entry.todo.id === todo.id);
    const others = sent.filter((entry) => entry !== earlier).slice(1 - MOST_SENT);
    sent = [...others, { todo, tempId: tempId ?? earlier?.tempId, at: Date.now() }];
    while (sent.length > 1 && JSON.stringify(sent).length > MOST_SENT_CHARACTERS) sent.shift();
    localStore.writeJson(key, sent);
    seen = localStore.read(key);
  }

  return {
    byId: () => new Map(read().map(({ todo }) => [todo.id, todo])),
    currentId: (todoId: number) =>
      todoId > 0 ? todoId : (read().find(({ tempId }) => tempId === todoId)?.todo.id ?? todoId),
    keep,
    /** Takes in what a load brought. A server to which a backup was put back has earlier revisions. */
    follow(loaded: Todo[], askedAt: number) {
      if (askedAt > Date.now()) return;
      const old = new Map<number, number>();
      // The list may have been read before a later one. Those of the future are from a clock that was set back.
      for (const { todo, at = 0 } of read())
        if (at < askedAt - 2 * CACHE_LIFETIME_MS || at > Date.now()) old.set(todo.id, todo.revision);
      for (const todo of loaded) if (todo.revision < (old.get(todo.id) ?? 0)) keep(todo);
    },
  };
}
