import { describe } from "vitest";
import { demoProvider, skipsDovecot, useDovecot } from "./providers";
import { startTrial, type Trial } from "./startTrial";

/** Runs the same cases on the demonstration mailbox, on Dovecot, and on a Dovecot that can do little. */
export function onEveryServer(cases: (start: () => Promise<Trial>, kind: "demo" | "full" | "poor") => void) {
  describe("the demonstration mailbox", () => cases(() => startTrial(demoProvider), "demo"));
  for (const isPoor of [false, true])
    describe.skipIf(skipsDovecot)(
      isPoor ? "Dovecot without IDLE, MOVE, UIDPLUS and CONDSTORE" : "Dovecot",
      () => {
        const { provider } = useDovecot(() => ({ isPoor }));
        cases(() => startTrial(provider), isPoor ? "poor" : "full");
      },
    );
}
