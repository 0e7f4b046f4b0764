import { holdKey, localStore } from "../storage";

/**
 * Finds the key of `localStore` under which a form keeps its unsaved text: the first with a text that no living tab is
 * writing, or else an empty one. Two tabs with the same form so have two texts, and neither touches the other's.
 */
export async function takeTextSlot(place: string, until: AbortSignal) {
  const prefix = `${place}#`;
  for (const key of localStore.keys(prefix).sort()) if (await holdKey(key, until)) return key;
  for (let number = 1; ; number++) {
    const key = `${prefix}${number}`;
    if (localStore.read(key) === null && (await holdKey(key, until))) return key;
  }
}
