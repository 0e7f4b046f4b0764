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

/**
 * What has changed since the snapshot of `savedAt`. It stands beside that, under a key of its own, with the tasks alone
 * that are new or otherwise by now.
 */
interface Amendment extends Partial<Omit<TodoPageSnapshot, "userId">> {
  userId: string;
  savedAt: string;
  todos: Todo[];
  /** All that there are. Without it, those of the snapshot. */
  ids?: number[];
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

const idsOf = (todos: Todo[]) => todos.map(({ id }) => id);

/** The user's snapshot, or null when there is none that can be used. */
export const readTodoSnapshot = (userId: number): Promise<TodoPageSnapshot | null> =>
  inStore("readonly", async (store) => {
    const snapshot = await read<TodoPageSnapshot>(store, userId);
    if (snapshot?.schemaVersion !== SCHEMA_VERSION || snapshot.userId !== userId) return null;
    const amendment = await read<Amendment>(store, amendmentKey(userId));
    if (amendment?.savedAt !== snapshot.savedAt) return snapshot;
    const { ids = idsOf(snapshot.todos), ...changed } = amendment;
    const byId = new Map([...snapshot.todos, ...changed.todos].map((todo) => [todo.id, todo]));
    return { ...snapshot, ...changed, userId, todos: ids.flatMap((id) => byId.get(id) ?? []) };
  });

const FEW = 50;

/** The tasks of the page as an amendment of these has them, or null when too many are new or have changed. */
function amendmentOf(before: Todo[], todos: Todo[]): Pick<Amendment, "todos" | "ids"> | null {
  const inPlace = changedTodos(before, todos);
  if (inPlace) return { todos: inPlace.map(({ todo }) => todo) };
  const known = new Set(before);
  const changed = todos.filter((todo) => !known.has(todo));
  return changed.length > FEW ? null : { todos: changed, ids: idsOf(todos) };
}

/** Storing thousands of tasks holds the page up: while only a few are new or have changed, those alone are stored. */
export function createSnapshotWriter() {
  let whole: TodoPageSnapshot | undefined;
  return async (snapshot: TodoPageSnapshot) => {
    const base = whole;
    const changed = base && amendmentOf(base.todos, snapshot.todos);
    const userId = amendmentKey(snapshot.userId);
    // In one go, or what another tab stores meanwhile would be replaced by something older.
    const isWhole = await inStore("readwrite", async (store) => {
      const amendment = changed && (await read<Amendment>(store, userId));
      if (amendment && amendment.savedAt === base?.savedAt) {
        store.put({ ...snapshot, ...changed, userId, savedAt: base.savedAt } satisfies Amendment);
        return false;
      }
      store.put(snapshot);
      store.put({ userId, savedAt: snapshot.savedAt, todos: [] } satisfies Amendment);
      return true;
    });
    if (isWhole) whole = snapshot;
  };
}
