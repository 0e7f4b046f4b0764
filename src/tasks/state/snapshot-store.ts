import type { Todo, TodoList, TodoListFolder, TodoSection, TodoTag } from "common/tasks";
import { changedTodos } from "./changed-todos";

const DATABASE = "kelvadore-client-cache";
const STORE = "todo-page-snapshots";
const SCHEMA_VERSION = 1;

/** What the task page last showed to a user, for the next start. */
export interface TodoPageSnapshot {
  schemaVersion: typeof SCHEMA_VERSION;
  userId: number;
  savedAt: string;
  todos: Todo[];
  lists: TodoList[];
  folders: TodoListFolder[];
  sections: TodoSection[];
  todoTags: TodoTag[] | undefined;
}

const settled = <T>(request: IDBRequest<T>, failure: string) =>
  new Promise<T>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error ?? new Error(failure));
  });

async function openTodoSnapshotDb(): Promise<IDBDatabase> {
  if (!globalThis.indexedDB) throw new Error("IndexedDB unavailable");
  const request = indexedDB.open(DATABASE, 1);
  request.onupgradeneeded = () => {
    const database = request.result;
    if (!database.objectStoreNames.contains(STORE)) database.createObjectStore(STORE, { keyPath: "userId" });
  };
  return settled(request, "Unable to open todo cache");
}

/** The tasks that have changed since the snapshot of `savedAt`. They stand beside it, under a key of their own. */
interface Amendment {
  userId: string;
  savedAt: string;
  todos: Todo[];
}

const amendmentKey = (userId: number) => `${userId}:changed`;

/** Gives null without room or a database: the page works without them. */
async function inStore<Result>(mode: IDBTransactionMode, work: (store: IDBObjectStore) => Promise<Result>) {
  let database: IDBDatabase | undefined;
  try {
    database = await openTodoSnapshotDb();
    const transaction = database.transaction(STORE, mode);
    const ended = new Promise((resolve, reject) => {
      transaction.oncomplete = resolve;
      transaction.onabort = () => reject(transaction.error);
    });
    const [result] = await Promise.all([work(transaction.objectStore(STORE)), ended]);
    return result;
  } catch {
    return null;
  } finally {
    database?.close();
  }
}

const read = <Stored>(store: IDBObjectStore, key: IDBValidKey) =>
  settled<Stored | undefined>(store.get(key), "Unable to read todo cache");

/** The user's snapshot, or null when there is none that can be used. */
export const readTodoSnapshot = (userId: number): Promise<TodoPageSnapshot | null> =>
  inStore("readonly", async (store) => {
    const snapshot = await read<TodoPageSnapshot>(store, userId);
    if (snapshot?.schemaVersion !== SCHEMA_VERSION || snapshot.userId !== userId) return null;
    const amendment = await read<Amendment>(store, amendmentKey(userId));
    if (amendment?.savedAt !== snapshot.savedAt) return snapshot;
    const changed = new Map(amendment.todos.map((todo) => [todo.id, todo]));
    return { ...snapshot, todos: snapshot.todos.map((todo) => changed.get(todo.id) ?? todo) };
  });

/** Keeps the snapshot. Without room or a database the next start simply has none. */
async function writeTodoSnapshot(snapshot: TodoPageSnapshot): Promise<void> {
  await inStore("readwrite", async (store) => {
    store.put(snapshot);
    const { userId, savedAt } = snapshot;
    store.put({ userId: amendmentKey(userId), savedAt, todos: [] } satisfies Amendment);
  });
}

/** Keeps all tasks that changed since this snapshot. False when it is not the stored one, as after another tab's write. */
async function amendTodoSnapshot({ userId, savedAt }: TodoPageSnapshot, todos: Todo[]) {
  const isKept = await inStore("readwrite", async (store) => {
    const amendment = await read<Amendment>(store, amendmentKey(userId));
    if (amendment?.savedAt !== savedAt) return false;
    store.put({ ...amendment, todos });
    return true;
  });
  return isKept === true;
}

const BESIDE_TASKS = ["lists", "folders", "sections", "todoTags"] as const;

/** Storing thousands of tasks holds the page up: while only a few have changed, as by ticks, those alone are stored. */
export function createSnapshotWriter() {
  let whole: TodoPageSnapshot | undefined;
  let newest: TodoPageSnapshot | undefined;
  return async (snapshot: TodoPageSnapshot) => {
    newest = snapshot;
    const base = whole;
    if (base && BESIDE_TASKS.every((key) => base[key] === snapshot[key])) {
      const changed = changedTodos(base.todos, snapshot.todos)?.map(({ todo }) => todo);
      if (changed && (await amendTodoSnapshot(base, changed))) return;
    }
    whole = newest;
    await writeTodoSnapshot(newest);
  };
}
