import { parseJson } from "common/json";

/** One of the browser's storages. It may be full or forbidden; neither throws here. */
function createBrowserStore(storage: () => Storage) {
  function attempt<Result>(use: (storage: Storage) => Result, otherwise: Result) {
    try {
      return use(storage());
    } catch {
      return otherwise;
    }
  }

  const read = (key: string) => attempt((storage) => storage.getItem(key), null);

  /** Null takes the key away. False when the storage refused: the key then holds what it held before. */
  const write = (key: string, text: string | null) =>
    attempt((storage) => {
      if (text === null) storage.removeItem(key);
      else storage.setItem(key, text);
      return true;
    }, false);

  return {
    read,
    write,
    remove: (key: string) => void write(key, null),

    /** Null for a value that is missing, damaged or of another shape. */
    readJson<Value>(key: string, isValid: (value: unknown) => value is Value): Value | null {
      const value = parseJson(read(key));
      return isValid(value) ? value : null;
    },
    /** Null takes the key away. False when the storage refused. */
    writeJson: (key: string, value: object | null) => write(key, value && JSON.stringify(value)),

    keys: (prefix: string) =>
      attempt(
        (storage) =>
          Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? "").filter((key) =>
            key.startsWith(prefix),
          ),
        [],
      ),
  };
}

export type BrowserStore = ReturnType<typeof createBrowserStore>;

/** Shared by all tabs, and outlives the browser. */
export const localStore = createBrowserStore(() => localStorage);
/** This tab's own, and outlives a reload. */
export const sessionStore = createBrowserStore(() => sessionStorage);
/**
 * The keys that begin so hold what was typed and sent nowhere. It goes when its user signs out: in `localStore`, which
 * others share, the user's id stands next in the key.
 */
export const TYPED = "kelvadore:typed:";

/** Where this browser keeps such texts of a user. */
export const typedTextsOf = (userId: number | undefined) =>
  [
    [sessionStore, TYPED] as const,
    // Another user may be signed in in another tab.
    [localStore, `${TYPED}${userId}:`] as const,
  ].flatMap(([store, prefix]) => store.keys(prefix).map((key) => ({ forget: () => store.remove(key) })));

/** A null key says that the whole storage was cleared. */
export type OtherTabWrite = Pick<StorageEvent, "key" | "oldValue" | "newValue">;

/** Tells of what other tabs write to `localStore`, until the function it gives is called. */
export function onOtherTabWrite(listener: (write: OtherTabWrite) => void) {
  window.addEventListener("storage", listener);
  return () => window.removeEventListener("storage", listener);
}
