import type { Backend } from "../../core/backend";
import { perBackend } from "../../core/jobs";

/** All that a run has in memory: the handle that stops its loop, and the streams that follow it. */
interface Live {
  loops: Map<number, { user: number; controller: AbortController }>;
  followers: Set<{ user: number; run: number; wake(): void }>;
}

export const liveOf = perBackend((): Live => ({ loops: new Map(), followers: new Set() }));

/** For runs whose records are going: those of one user, or everybody's. */
export function dropLive(backend: Backend, owner?: number) {
  const { loops, followers } = liveOf(backend);
  for (const { user, controller } of loops.values()) if (user === (owner ?? user)) controller.abort();
  for (const { user, wake } of followers) if (user === (owner ?? user)) wake();
}
