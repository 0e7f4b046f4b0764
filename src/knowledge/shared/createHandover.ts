import { createSaver } from "@/core/saving";

/** In characters. To look through and store more than this at every key would be felt. */
export const LONG_TEXT = 20_000;
const PAUSE_MS = 1000;

/** When an editor hands on what is typed: at once, and a long text when the typing pauses. */
export function createHandover(handOn: () => void) {
  const pause = createSaver(handOn);

  function handOnNow() {
    pause.stopPause();
    handOn();
  }

  return {
    handOnNow,
    /** Counts the characters of the text. */
    handOnAfterKey(length: number) {
      if (length < LONG_TEXT) handOnNow();
      else pause.saveAfter(PAUSE_MS);
    },
    /** Hands on what still waits, before a save or the end of the page. */
    flush() {
      if (pause.isPausing()) handOnNow();
    },
  };
}
