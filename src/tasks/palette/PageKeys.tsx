/*
 * Ties the window's key and click events to the handlers of page-keys and copies the stored
 * shortcuts into the store. The listeners live as long as the component is mounted.
 */
import { useEffect } from "react";
import { usePreferences } from "@/core/preferences";
import { useToast } from "@/core/ui";
import { useTasksStore } from "../state/TasksProvider";
import { handleClickByKey, handleEarlyKey, handlePageKey } from "./page-keys";
import { readShortcuts } from "./shortcuts";

/** The keys that work wherever the focus is on the task page. It draws nothing. */
export function PageKeys() {
  const store = useTasksStore();
  const toast = useToast();
  const { getPref, setPref } = usePreferences();
  const stored = getPref("todoKeyboardShortcuts", "{}");

  // Runs again when the stored text changes; readShortcuts fills what is missing from the
  // defaults, so "{}" gives the defaults alone.
  useEffect(() => store.setState({ shortcuts: readShortcuts(stored) }), [store, stored]);

  useEffect(() => {
    const services = { store, toast, setPref };
    const onEarly = (event: KeyboardEvent) => handleEarlyKey(services, event);
    const onKey = (event: KeyboardEvent) => handlePageKey(services, event);
    const onClick = (event: MouseEvent) => handleClickByKey(store, event);
    // The capture phase comes before the handlers of elements, so recording and the palette key go
    // first. The plain keydown listener comes after them and can see whether one has prevented the
    // default.
    window.addEventListener("keydown", onEarly, true);
    window.addEventListener("keydown", onKey);
    window.addEventListener("click", onClick, true);
    return () => {
      // The capture flag must be repeated, or the listener is not found and stays.
      window.removeEventListener("keydown", onEarly, true);
      window.removeEventListener("keydown", onKey);
      window.removeEventListener("click", onClick, true);
    };
  }, [store, toast, setPref]);

  return null;
}
