/*
 * Binds the keyboard to the mail page for as long as the component using it is mounted.
 */
import { type RefObject, useEffect } from "react";
import { isComposing, LAYERS, useBackDismiss } from "@/core/ui";
import { useMail, useMailStore } from "./state/MailProvider";

/** Ctrl+N writes a mail, Ctrl+F searches, and Escape ends the selection. */
export function usePageKeys(searchField: RefObject<HTMLInputElement | null>) {
  const store = useMailStore();
  const hasSelection = useMail((state) => state.selection.size > 0);
  useBackDismiss(hasSelection, store.clearSelection, LAYERS.pageMode.priority);

  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      if (!(event.ctrlKey || event.metaKey) || isComposing(event)) return;
      const key = event.key.toLowerCase();
      // Other combinations return before `preventDefault`, so the browser keeps them.
      if (key !== "n" && key !== "f") return;
      // Runs even when `openCompose` then declines, for instance while no account is loaded, so
      // the browser's own action does not come up instead.
      event.preventDefault();
      if (key === "n") return store.openCompose();
      searchField.current?.focus();
      searchField.current?.select();
    }
    window.addEventListener("keydown", onKeyDown);
    return () => window.removeEventListener("keydown", onKeyDown);
  }, [store, searchField]);
}
