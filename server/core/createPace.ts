import { setTimeout as wait } from "node:timers/promises";

const STRETCH_MS = 1;
/** A request needs several turns of the event loop, and should get them all in one pause. */
const PAUSE_MS = 1;

/** Cooperative scheduling: cuts long work into short stretches, between which the server answers others. */
export function createPace() {
  let began = performance.now();
  return {
    isDue: () => performance.now() - began >= STRETCH_MS,
    async giveWay() {
      await wait(PAUSE_MS);
      began = performance.now();
    },
  };
}

export type Pace = ReturnType<typeof createPace>;
