import type { Clock } from "../core/backend";
import { Refusal } from "../core/http";

const FREE_MISSES = 10;
const WAIT_SECONDS = 30;
const NAMES_KEPT = 10_000;

/** Lets a guesser, known by the name tried or by a proof, miss some times, then only now and then. */
export function limitGuesses(clock: Clock) {
  const misses = new Map<string, { count: number; last: number }>();
  return {
    /** Counts as a miss until it succeeded, so that many guesses at once gain nothing. */
    begin(guesser: string) {
      const name = guesser.toLowerCase();
      const now = clock.now().getTime();
      const { count, last } = misses.get(name) ?? { count: 0, last: 0 };
      // The clock may have been set back since.
      const passed = Math.abs(now - last) / 1000;
      const wait = count < FREE_MISSES ? 0 : Math.ceil(WAIT_SECONDS - passed);
      if (wait > 0) {
        throw new Refusal(429, `尝试次数过多，请 ${wait} 秒后再试`, {}, { "Retry-After": String(wait) });
      }
      misses.delete(name);
      misses.set(name, { count: count + 1, last: now });
      const oldest = misses.keys().next().value;
      if (misses.size > NAMES_KEPT && oldest !== undefined) misses.delete(oldest);
    },
    succeed: (guesser: string) => misses.delete(guesser.toLowerCase()),
  };
}
