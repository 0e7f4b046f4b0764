import { getAppVersion } from "../app-version";

const RECOVERY_WINDOW_MS = 5 * 60_000;

/** "asset": a file of the client is missing. "render": the client itself failed. */
export type FailureKind = "asset" | "render";

/** Every version and every route has automatic reloads of its own. */
export const recoveryKey = (kind: FailureKind) =>
  `${kind}-recovery:${getAppVersion() ?? "unknown"}:${location.hash || "#/"}`;

function readAttempts(key: string, now: number): number {
  try {
    const { attempts, updatedAt } = JSON.parse(sessionStorage.getItem(key) ?? "{}") ?? {};
    return Number.isFinite(attempts) && now - updatedAt < RECOVERY_WINDOW_MS ? attempts : 0;
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error;
    return 0;
  }
}

/** Takes one automatic reload. Refuses when all are used up, or when the tab could not remember this one. */
export function consumeRecoveryBudget(key: string, limit: number): boolean {
  const now = Date.now();
  try {
    const attempts = readAttempts(key, now);
    if (attempts >= limit) return false;
    sessionStorage.setItem(key, JSON.stringify({ attempts: attempts + 1, updatedAt: now }));
    return true;
  } catch {
    return false;
  }
}

export function clearRecoveryMarkers() {
  try {
    for (const kind of ["asset", "render"] as const) sessionStorage.removeItem(recoveryKey(kind));
  } catch {
    // Without a storage there are none.
  }
}
