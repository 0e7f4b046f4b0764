export type PreferenceMap = Readonly<Record<string, string>>;

/** Only texts are preferences; whatever else a server or a storage holds is left out. */
export function textEntries(value: unknown): PreferenceMap {
  if (typeof value !== "object" || value === null || Array.isArray(value)) return {};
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
      const stored = localStorage.getItem(key);
      if (stored !== text) {
        text = stored;
        try {
          map = textEntries(JSON.parse(stored ?? "{}"));
        } catch {
          map = {};
        }
      }
      return map;
    },
    write(next: PreferenceMap) {
      const nextText = JSON.stringify(next);
      try {
        localStorage.setItem(key, nextText);
        text = nextText;
        map = next;
      } catch {
        // A full storage costs a slower start, not the change.
      }
    },
  };
}
