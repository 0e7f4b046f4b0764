import type { ColorTheme } from "common/webmail-settings";
import { localStore } from "../../../core/storage";

export const THEME_KEY = "ferrow-theme";
export const prefersDark = matchMedia("(prefers-color-scheme: dark)");

/** The root of the page around the frame, where that has our origin. */
export const hostRoot = window.frameElement?.ownerDocument.documentElement;

export function storedTheme(): ColorTheme {
  const stored = localStore.read(THEME_KEY);
  return stored === "light" || stored === "dark" ? stored : "system";
}

/** In a frame the system is the workspace around it. */
export const systemTheme = () =>
  (hostRoot ? hostRoot.classList.contains("dark") : prefersDark.matches) ? "dark" : "light";

export function paintTheme(theme: ColorTheme) {
  const resolved = theme === "system" ? systemTheme() : theme;
  document.documentElement.classList.toggle("dark", resolved === "dark");
}
