import { localStore } from "./browser-store";

// On an unsafe origin tabs know nothing of each other.
const locks = () => globalThis.navigator?.locks as LockManager | undefined;
const heldHere = new Set<string>();

/**
 * Has the other tabs know that somebody writes under this key of `localStore`, until the signal or for as long as the
 * page lives. False when the key is held already.
 */
export const holdKey = (key: string, until?: AbortSignal) =>
  new Promise<boolean>((resolve) => {
    const manager = locks();
    if (!manager) return resolve(true);
    manager
      .request(key, { ifAvailable: true }, (lock) => {
        resolve(lock !== null);
        if (!lock || until?.aborted) return;
        heldHere.add(key);
        return new Promise<void>((release) => until?.addEventListener("abort", () => release())).then(() =>
          heldHere.delete(key),
        );
      })
      .catch(() => resolve(true));
  });

/** The keys of `localStore` with this beginning under which no other living tab writes. */
export async function keysLeft(prefix: string) {
  const { held = [] } = (await locks()?.query()) ?? {};
  const elsewhere = new Set(held.flatMap(({ name = "" }) => (heldHere.has(name) ? [] : name)));
  return localStore.keys(prefix).filter((key) => !elsewhere.has(key));
}
