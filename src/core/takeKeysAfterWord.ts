import { isComposing } from "./ui/composition";

/**
 * Safari may tell of the key that ends a word of an input method only after the word's end. Editor libraries therefore
 * drop what comes soon after a word, and with it an Enter of the writer's own. The key that ends a word has the code
 * 229; before any other, `forgetWord` has the library forget that there was one. Gives the way to stop.
 */
export function takeKeysAfterWord(field: HTMLElement, forgetWord: () => void) {
  const onKey = (event: KeyboardEvent) => {
    if (!isComposing(event)) forgetWord();
  };
  // Before the library's own listener.
  field.addEventListener("keydown", onKey, true);
  return () => field.removeEventListener("keydown", onKey, true);
}
