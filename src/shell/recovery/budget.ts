import { parseJsonObject } from "common/json";
import { sessionStore } from "@/core/storage";
import { getAppVersion } from "@/core/updates/app-version";

const RECOVERY_WINDOW_MS = 5 * 60_000;

/** "asset": a file of the client is missing. "render": the client itself failed. */
export type FailureKind = "asset" | "render";

/** Every version and every route has automatic reloads of its own. */
export const recoveryKey = (kind: FailureKind) =>
  `${kind}-recovery:${getAppVersion() ?? "unknown"}:${location.hash || "#/"}`;

function readAttempts(key: string, now: number): number {
  const { attempts, updatedAt } = parseJsonObject(sessionStore.read(key));
  return typeof attempts === "number" && now - Number(updatedAt) < RECOVERY_WINDOW_MS ? attempts : 0;
}

/** Takes one automatic reload. Refuses when all are used up, or when the tab could not remember this one. */
export function consumeRecoveryBudget(key: string, limit: number): boolean {
  const now = Date.now();
  const attempts = readAttempts(key, now);
  return attempts < limit && sessionStore.writeJson(key, { attempts: attempts + 1, updatedAt: now });
}

export function clearRecoveryMarkers() {
  for (const kind of ["asset", "render"] as const) sessionStore.remove(recoveryKey(kind));
}
