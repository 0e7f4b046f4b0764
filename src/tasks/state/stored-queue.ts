import type { Todo } from "common/tasks";
import { readJson } from "../rules/stored-json";
import type { TodoOfflineOp } from "./offline-ops";

/** A task as the server answered to a change; a new one with the id that it had before. */
interface SentTodo {
  todo: Todo;
  tempId?: number;
}

const MOST_SENT = 50;
/** Long descriptions must not take the queue's room. */
const MOST_SENT_CHARACTERS = 200_000;

function readList<Item>(text: string | null): Item[] {
  const stored = readJson(text);
  return Array.isArray(stored) ? stored : [];
}

function store(key: string, value: unknown) {
  try {
    localStorage.setItem(key, JSON.stringify(value));
    return true;
  } catch {
    return false;
  }
}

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
    const copies = Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index) ?? "")
      .filter((name) => name.startsWith(copyPrefix))
      .sort();
    const text = localStorage.getItem(key);
    return { copies, text, state: `${copies}${text}` };
  }

  function read(): TodoOfflineOp[] {
    const { copies, text, state } = look();
    if (state === seen) return ops;
    seen = state;
    const latest = new Map(readList<TodoOfflineOp>(text).map((op) => [op.key, op]));
    const listed = new Set([...latest.values()].map(copyName));
    for (const name of copies) {
      const copy = !listed.has(name) && (readJson(localStorage.getItem(name)) as TodoOfflineOp | null);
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
    for (const [name, op] of wanted) if (!copies.has(name)) store(name, op);
    for (const name of copies) if (!wanted.has(name)) localStorage.removeItem(name);
    const isStored = store(key, next);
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
    const text = localStorage.getItem(key);
    if (text !== seen) sent = readList(text);
    seen = text;
    return sent;
  }

  return {
    byId: () => new Map(read().map(({ todo }) => [todo.id, todo])),
    currentId: (todoId: number) =>
      todoId > 0 ? todoId : (read().find(({ tempId }) => tempId === todoId)?.todo.id ?? todoId),
    keep({ subtasks: _, ...todo }: Todo, tempId?: number) {
      const earlier = read().find((entry) => entry.todo.id === todo.id);
      const others = sent.filter((entry) => entry !== earlier).slice(1 - MOST_SENT);
      sent = [...others, { todo, tempId: tempId ?? earlier?.tempId }];
      while (sent.length > 1 && JSON.stringify(sent).length > MOST_SENT_CHARACTERS) sent.shift();
      store(key, sent);
      seen = localStorage.getItem(key);
    },
  };
}
