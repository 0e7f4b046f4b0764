import { localStore } from "../storage";

/** Holds a name among all tabs until the signal. False when another tab has it. */
const holdName = (name: string, until: AbortSignal) =>
  new Promise<boolean>((resolve) => {
    // On an unsafe origin tabs know nothing of each other.
    if (!navigator.locks) return resolve(true);
    navigator.locks
      .request(name, { ifAvailable: true }, (lock) => {
        resolve(lock !== null);
        if (lock) return new Promise((release) => until.addEventListener("abort", release));
      })
      .catch(() => resolve(true));
  });

/**
 * Finds the key of `localStore` under which a form keeps its unsaved text: the first with a text that no living tab is
 * writing, or else an empty one. Two tabs with the same form so have two texts, and neither touches the other's.
 */
export async function takeTextSlot(place: string, until: AbortSignal) {
  const prefix = `${place}#`;
  for (const key of localStore.keys(prefix).sort()) if (await holdName(key, until)) return key;
  for (let number = 1; ; number++) {
    const key = `${prefix}${number}`;
    if (localStore.read(key) === null && (await holdName(key, until))) return key;
  }
}
