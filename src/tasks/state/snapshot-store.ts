import type { Todo, TodoList, TodoListFolder, TodoSection, TodoTag } from "common/tasks";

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
  todoTags: TodoTag[];
}

const settled = <T>(request: IDBRequest<T>, failure: string) =>
  new Promise<T>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error ?? new Error(failure));
  });

export async function openTodoSnapshotDb(): Promise<IDBDatabase> {
  if (!globalThis.indexedDB) throw new Error("IndexedDB unavailable");
  const request = indexedDB.open(DATABASE, 1);
  request.onupgradeneeded = () => {
    const database = request.result;
    if (!database.objectStoreNames.contains(STORE)) database.createObjectStore(STORE, { keyPath: "userId" });
  };
  return settled(request, "Unable to open todo cache");
}

/** The user's snapshot, or null when there is none that can be used. */
export async function readTodoSnapshot(userId: number): Promise<TodoPageSnapshot | null> {
  let database: IDBDatabase | undefined;
  try {
    database = await openTodoSnapshotDb();
    const request = database.transaction(STORE, "readonly").objectStore(STORE).get(userId);
    const snapshot: TodoPageSnapshot | undefined = await settled(request, "Unable to read todo cache");
    return snapshot?.schemaVersion === SCHEMA_VERSION && snapshot.userId === userId ? snapshot : null;
  } catch {
    return null;
  } finally {
    database?.close();
  }
}

/** Keeps the snapshot. Without room or a database the next start simply has none. */
export async function writeTodoSnapshot(snapshot: TodoPageSnapshot): Promise<void> {
  let database: IDBDatabase | undefined;
  try {
    database = await openTodoSnapshotDb();
    const transaction = database.transaction(STORE, "readwrite");
    transaction.objectStore(STORE).put(snapshot);
    await new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve();
      transaction.onabort = () => reject(transaction.error);
    });
  } catch {
    // The page works without it.
  } finally {
    database?.close();
  }
}
