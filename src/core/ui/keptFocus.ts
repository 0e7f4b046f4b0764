import { type RefObject, useEffect, useState } from "react";

/** Keeps the focus in a dialog that is no sheet, and gives it back to where it was before. */
export function useKeptFocus(panel: RefObject<HTMLElement | null>) {
  const [opener] = useState(() => document.activeElement);
  useEffect(() => {
    const bringBack = ({ target }: FocusEvent) => {
      const element = panel.current;
      if (!element || element.contains(target as Node)) return;
      element.querySelector<HTMLElement>("input, button")?.focus();
    };
    document.addEventListener("focusin", bringBack);
    return () => {
      document.removeEventListener("focusin", bringBack);
      if (opener instanceof HTMLElement && opener.isConnected) opener.focus({ preventScroll: true });
    };
  }, [panel, opener]);
}
