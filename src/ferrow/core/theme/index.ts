import type { ColorTheme } from "common/webmail-settings";
import { atom, getDefaultStore, useAtomValue } from "jotai";
import { localStore } from "@/core/storage";
import { hostRoot, paintTheme, prefersDark, storedTheme, systemTheme, THEME_KEY } from "./resolve";

function themeState(theme: ColorTheme) {
  const system = systemTheme();
  return { theme, systemTheme: system, resolvedTheme: theme === "system" ? system : theme } as const;
}

const store = getDefaultStore();
const themeAtom = atom(themeState(storedTheme()));

function show(theme: ColorTheme) {
  paintTheme(theme);
  store.set(themeAtom, themeState(theme));
}

export function setTheme(theme: ColorTheme) {
  localStore.write(THEME_KEY, theme);
  show(theme);
}

export const currentTheme = () => store.get(themeAtom);
export const useTheme = () => useAtomValue(themeAtom);

export function followSystemTheme() {
  const follow = () => systemTheme() === currentTheme().systemTheme || show(currentTheme().theme);
  prefersDark.addEventListener("change", follow);
  if (!hostRoot) return;
  const observer = new MutationObserver(follow);
  observer.observe(hostRoot, { attributeFilter: ["class"] });
  // The page around the frame would keep the whole client alive through its observer.
  window.addEventListener("pagehide", ({ persisted }) => persisted || observer.disconnect());
}
