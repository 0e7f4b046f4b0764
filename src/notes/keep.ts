/** Keeps a text in the browser; the empty text takes its key away. A full storage must not stop the writing. */
export function keep(storage: Storage, key: string, text: string) {
  try {
    if (text) storage.setItem(key, text);
    else storage.removeItem(key);
  } catch {
    // The page still holds the text, and the server gets it all the same.
  }
}
