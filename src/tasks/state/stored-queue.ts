import type { TodoOfflineOp } from "./offline-ops";

const parse = (text: string | null): TodoOfflineOp[] => {
  try {
    const stored = JSON.parse(text ?? "[]");
    return Array.isArray(stored) ? stored : [];
  } catch {
    return [];
  }
};

/** The offline queue of one user, which all tabs share. */
export function openStoredQueue(userId: number) {
  const key = `kelvadore:todo-offline:${userId}`;
  let text: string | null = null;
  let ops: TodoOfflineOp[] = [];

  return {
    key,
    read(): TodoOfflineOp[] {
      const stored = localStorage.getItem(key);
      if (stored !== text) {
        text = stored;
        ops = parse(stored);
      }
      return ops;
    },
    write(next: TodoOfflineOp[]) {
      ops = next;
      try {
        localStorage.setItem(key, JSON.stringify(next));
      } catch {
        // A full storage costs the queue its life after the page, not what this page still sends.
      }
      text = localStorage.getItem(key);
    },
  };
}
