import type { ServerVersion } from "common/release-notes";
import { fetchFresh } from "./fetchFresh";

/** Versions are three numbers. Anything else is never newer. */
export function isNewerVersion(candidate: string, running: string): boolean {
  const parts = candidate.split(".").map(Number);
  if (parts.length !== 3 || !parts.every(Number.isFinite)) return false;
  const present = running.split(".").map(Number);
  const differing = parts.findIndex((part, index) => part !== present[index]);
  return (parts[differing] ?? 0) > (present[differing] ?? 0);
}

/** The version that the server hands out now. */
export const fetchServerVersion = (signal?: AbortSignal) =>
  fetchFresh<ServerVersion>(`/api/version?_t=${Date.now()}`, "版本服务暂时不可用", signal);
