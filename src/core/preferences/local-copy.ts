import { isRecord, parseJson } from "common/json";
import { localStore } from "../storage";

export type PreferenceMap = Readonly<Record<string, string>>;

/** Only texts are preferences; whatever else a server or a storage holds is left out. */
export function textEntries(value: unknown): PreferenceMap {
  if (!isRecord(value)) return {};
  return Object.fromEntries(
    Object.entries(value).filter((entry): entry is [string, string] => typeof entry[1] === "string"),
  );
}

/** The preferences of one user as this browser last saw them. */
export function createLocalCopy(userId: number | null) {
  const key = `prefs_cache:${userId ?? "anonymous"}`;
  let text: string | null = null;
  let map: PreferenceMap = {};

  return {
    /** Another tab may have written it, so the storage is asked each time and parsed when it changed. */
    read(): PreferenceMap {
      const stored = localStore.read(key);
      if (stored !== text) {
        text = stored;
        map = textEntries(parseJson(stored));
      }
      return map;
    },
    write(next: PreferenceMap) {
      const nextText = JSON.stringify(next);
      // A full storage costs a slower start, not the change.
      if (!localStore.write(key, nextText)) return;
      text = nextText;
      map = next;
    },
  };
}
