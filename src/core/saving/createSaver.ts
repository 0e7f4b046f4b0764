/** `isCurrent` turns false once the saver has started over: the answer then belongs to a record that is gone. */
export type SaveWork<Result> = (isCurrent: () => boolean) => Promise<Result>;

/**
 * Debounced autosave: when the saves of one record happen. After a pause in the typing, and one at a time, so that each goes out with the
 * revision that the one before brought. What is sent, and what a conflict means, is the caller's.
 */
export function createSaver<Result>(onPauseEnd: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let generation = 0;
  /** The end of the line, for as long as a save is under way. */
  let last: Promise<Result | undefined> | undefined;
  const queued = new Map<SaveWork<Result>, Promise<Result | undefined>>();

  function stopPause() {
    clearTimeout(timer);
    timer = undefined;
  }

  return {
    /** Begins the pause anew. Also the way to send again what was typed during a save. */
    saveAfter(milliseconds: number) {
      stopPause();
      timer = setTimeout(() => {
        timer = undefined;
        onPauseEnd();
      }, milliseconds);
    },
    stopPause,

    /**
     * Ends the pause and runs the work: at once, or after the saves before it, however they end. A function that is
     * in line already does not get in twice.
     */
    inTurn(work: SaveWork<Result>): Promise<Result | undefined> {
      stopPause();
      const waiting = queued.get(work);
      if (waiting) return waiting;
      const own = generation;
      const isCurrent = () => own === generation;
      async function start() {
        if (!isCurrent()) return;
        queued.delete(work);
        return work(isCurrent);
      }
      const turn = last ? last.then(start, start) : start();
      if (last) queued.set(work, turn);
      last = turn;
      const finish = () => {
        if (last === turn) last = undefined;
      };
      turn.then(finish, finish);
      return turn;
    },

    /** Waits until no save is left, and ends as the last one did. */
    async outcome() {
      let turn: typeof last;
      while (last) {
        turn = last;
        await turn.catch(() => {});
      }
      return turn;
    },

    /** For another record: the pause ends, and what is in line gives undefined without running. */
    startOver() {
      stopPause();
      generation += 1;
      last = undefined;
      queued.clear();
    },

    isPausing: () => timer !== undefined,
    isRunning: () => last !== undefined,
    /** Whether another save is in line behind the one under way. */
    hasNext: () => queued.size > 0,
  };
}
