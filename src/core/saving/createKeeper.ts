/** Storing more characters than this at every key would be felt. */
const LONG_TEXT = 20_000;
const STORE_LONG_AFTER_MS = 300;

/** Throttled: when unsaved text goes into the browser's storage: at every key, and a long one a few times a second. */
export function createKeeper(store: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined;

  function storeNow() {
    clearTimeout(timer);
    timer = undefined;
    store();
  }

  return {
    storeNow,
    /** Counts the characters that are to be stored. */
    storeAfterKey(length: number) {
      if (length < LONG_TEXT) storeNow();
      else timer ??= setTimeout(storeNow, STORE_LONG_AFTER_MS);
    },
    isWaiting: () => timer !== undefined,
    /** Stores what still waits: the page may be closed without a word. */
    flush() {
      if (timer !== undefined) storeNow();
    },
  };
}
