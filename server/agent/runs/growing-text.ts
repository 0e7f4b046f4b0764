import type { Clock } from "../../core/backend";
import type { Journal } from "./journal";

const PAUSE_MS = 200;

export type GrowingText = ReturnType<typeof createGrowingText>;

/**
 * One message of the agent while it is being written. The first words go out at once, then the whole text so far at
 * most five times a second. Each such event replaces the one before it, or a long answer would be stored many times.
 */
export function createGrowingText(journal: Journal, clock: Clock, signal: AbortSignal) {
  let itemId: string | undefined;
  let patchEvent: number | undefined;
  let stored = "";
  let latest = "";
  let pause: NodeJS.Timeout | undefined;

  function store() {
    if (signal.aborted || latest === stored || !(itemId || latest.trim())) return;
    if (itemId) {
      patchEvent = journal.emit({ type: "item.updated", itemId, patch: { content: latest } }, patchEvent);
    } else {
      const id = journal.newItemId();
      const createdAt = clock.now().toISOString();
      journal.emit({ type: "item.started", item: { type: "agent_message", id, content: latest, createdAt } });
      itemId = id;
    }
    stored = latest;
    pause = setTimeout(afterPause, PAUSE_MS);
  }

  function afterPause() {
    pause = undefined;
    try {
      store();
    } catch (error) {
      // Thrown from a timer it would end the process. `finish` meets it again and fails the run.
      console.error(error);
    }
  }

  return {
    latest: () => latest,
    /** A second try begins anew: until it is longer, the text of the first one stands. */
    grow(text: string, hasLostThoughts = false) {
      if (text.length <= latest.length && !hasLostThoughts) return;
      latest = text;
      if (!pause) store();
    },
    /** Without a text, keeps what has come. */
    finish(text = latest) {
      clearTimeout(pause);
      if (text.trim()) latest = text;
      store();
      clearTimeout(pause);
    },
  };
}
