/*
 * Derives the theme from the preferences, watches for the moments when it may turn by itself, and
 * hands the result down through a context. The setters change nothing here: they write
 * preferences, which come back through `readTheme` and so reach the `dark` class of the page.
 */
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useLayoutEffect,
  useMemo,
  useSyncExternalStore,
} from "react";
import { usePreferences } from "../preferences";
import { darkPeriod, isDarkNow, readTheme, type Theme, type ThemeMode, watchTheme } from "./theme";

interface ThemeContext {
  /** Whether the client is dark now. */
  darkMode: boolean;
  themeMode: ThemeMode;
  darkStart: string;
  darkEnd: string;
  toggleDarkMode(): void;
  setDarkMode(dark: boolean): void;
  setThemeMode(mode: ThemeMode): void;
  setThemeSchedule(start: string, end: string): void;
}

const Context = createContext<ThemeContext>({
  darkMode: false,
  themeMode: "light",
  darkStart: "19:00",
  darkEnd: "07:00",
  toggleDarkMode() {},
  setDarkMode() {},
  setThemeMode() {},
  setThemeSchedule() {},
});

export const useTheme = () => useContext(Context);

export function ThemeProvider({ children }: { children: ReactNode }) {
  const { getPref, setPrefs } = usePreferences();
  const { mode, darkStart, darkEnd } = readTheme(getPref);
  // `readTheme` gives a new object at each render. Rebuilt from its three strings, the theme stays
  // the same object while they are equal, so the watch below is not stopped and started again each
  // time.
  const theme = useMemo<Theme>(() => ({ mode, darkStart, darkEnd }), [mode, darkStart, darkEnd]);
  const watch = useCallback((onChange: () => void) => watchTheme(theme, onChange), [theme]);
  const darkMode = useSyncExternalStore(watch, () => isDarkNow(theme));

  useLayoutEffect(() => {
    const root = document.documentElement;
    // The class comes first, as `--page` is then read from the style that it brings about.
    root.classList.toggle("dark", darkMode);
    // The bars of a phone take the colour of the page.
    const page = getComputedStyle(root).getPropertyValue("--page");
    document.querySelector('meta[name="theme-color"]')?.setAttribute("content", page);
  }, [darkMode]);

  const value = useMemo<ThemeContext>(() => {
    // The older switch is written too, as the mode works out at this moment: "auto" from 19:00 to
    // 07:00, chosen at 20:00, stores "true".
    const setThemeMode = (next: ThemeMode) =>
      setPrefs({ themeMode: next, darkMode: String(isDarkNow({ ...theme, mode: next })) });
    const setDarkMode = (dark: boolean) => setThemeMode(dark ? "dark" : "light");
    return {
      darkMode,
      themeMode: theme.mode,
      darkStart: theme.darkStart,
      darkEnd: theme.darkEnd,
      // Ends "auto" and "system" as well: the opposite of what shows now becomes a fixed mode.
      toggleDarkMode: () => setDarkMode(!darkMode),
      setDarkMode,
      setThemeMode,
      setThemeSchedule(start, end) {
        const period = darkPeriod(start, end);
        setPrefs({ themeDarkStart: period.darkStart, themeDarkEnd: period.darkEnd });
      },
    };
  }, [darkMode, theme, setPrefs]);

  return <Context value={value}>{children}</Context>;
}
