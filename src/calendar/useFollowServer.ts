import { fresh } from "@/core/api";
import { type Load, usePolling } from "@/core/async";

const FOLLOW_EVERY_MS = 5 * 60_000;

/**
 * Shows what other devices have written, at the latest when the window is seen again. `ask` is what the load asks. What
 * is shown stays when there is no answer.
 */
export const useFollowServer = (ask: () => Promise<unknown>, { renew }: Pick<Load<unknown>, "renew">) =>
  usePolling({
    everyMs: FOLLOW_EVERY_MS,
    ask: () => fresh(ask),
    // The answer lies in the request cache, unless something was written here meanwhile.
    take: () => void renew(),
  });
