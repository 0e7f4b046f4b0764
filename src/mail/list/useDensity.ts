/*
 * Reads the row density of the mail list from the user's preferences and offers a switch for it.
 */
import { usePreferences } from "@/core/preferences";

export function useDensity() {
  const { getPref, setPref } = usePreferences();
  // Whatever is not "comfortable" counts as compact, and toggling then writes "comfortable".
  const isComfortable = getPref("mailListDensity") === "comfortable";
  return {
    isComfortable,
    toggle: () => setPref("mailListDensity", isComfortable ? "compact" : "comfortable"),
  };
}
