/*
 * Types the engine lookup, where a result has either `runner` or `path`.
 */
import type { BrowserType } from "@playwright/test";

export function findEngine(
  name: "firefox" | "webkit",
): { runner: BrowserType; path?: undefined } | { runner?: undefined; path: string } | undefined;
export function installEngines(): void;
