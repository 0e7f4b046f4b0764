/*
 * Turns stored preferences into a valid theme and decides whether it is dark at a given time.
 * `readTheme` replaces what it cannot use, so `isDark` can rely on a known mode and well-formed
 * times. `watchTheme` only says that the answer may have changed; the listener has to ask
 * `isDarkNow` again.
 */
import { minutesOf } from "common/days";

export type ThemeMode = "light" | "dark" | "system" | "auto";

export interface Theme {
  mode: ThemeMode;
  /** The daily dark period of the mode "auto", as HH:mm. */
  darkStart: string;
  darkEnd: string;
}

const MODES: readonly string[] = ["light", "dark", "system", "auto"] satisfies ThemeMode[];
const TIME = /^([01]\d|2[0-3]):[0-5]\d$/;

const DARK_SCHEME = "(prefers-color-scheme: dark)";

/**
 * Each end is checked by itself: a bad start falls back to 19:00 and leaves a good end alone.
 */
export const darkPeriod = (start: string, end: string) => ({
  darkStart: TIME.test(start) ? start : "19:00",
  darkEnd: TIME.test(end) ? end : "07:00",
});

/** The theme as the preferences hold it; `darkMode` is the switch of older versions. */
export function readTheme(getPref: (key: string, fallback: string) => string): Theme {
  const stored = getPref("themeMode", "");
  const older = getPref("darkMode", "") === "true" ? "dark" : "light";
  return {
    mode: MODES.includes(stored) ? (stored as ThemeMode) : older,
    ...darkPeriod(getPref("themeDarkStart", ""), getPref("themeDarkEnd", "")),
  };
}

export function isDark({ mode, darkStart, darkEnd }: Theme, now: Date, systemIsDark: boolean): boolean {
  if (mode === "system") return systemIsDark;
  if (mode !== "auto") return mode === "dark";
  const minute = now.getHours() * 60 + now.getMinutes();
  const start = minutesOf(darkStart);
  const end = minutesOf(darkEnd);
  // A period that starts after it ends runs over midnight: from 19:00 (1140) to 07:00 (420), 06:59
  // is minute 419 and dark, 07:00 is light.
  return start < end ? start <= minute && minute < end : minute >= start || minute < end;
}

export const isDarkNow = (theme: Theme) => isDark(theme, new Date(), matchMedia(DARK_SCHEME).matches);

/** Calls back whenever the theme may have turned by itself. */
export function watchTheme({ mode }: Theme, onChange: () => void): () => void {
  if (mode === "system") {
    const scheme = matchMedia(DARK_SCHEME);
    scheme.addEventListener("change", onChange);
    return () => scheme.removeEventListener("change", onChange);
  }
  if (mode !== "auto") return () => {};
  // Fires each minute whether or not anything turned, so a turn shows at the next tick.
  const timer = setInterval(onChange, 60_000);
  return () => clearInterval(timer);
}
