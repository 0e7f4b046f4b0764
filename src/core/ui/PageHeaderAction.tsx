import { createContext, type ReactNode, useContext } from "react";
import { createPortal } from "react-dom";
import { classes } from "./classes";
import { useIsMobile } from "./viewport";

/** The place for a page's own actions in the phone's app bar; null where there is no such bar. */
export const PageHeaderSlotContext = createContext<HTMLElement | null>(null);

/** Shows a page's main action in the app bar on phones, and where it stands everywhere else. */
export function PageHeaderAction({ children, className }: { children: ReactNode; className?: string }) {
  const slot = useContext(PageHeaderSlotContext);
  const isMobile = useIsMobile();
  if (!isMobile || !slot) return children;
  return createPortal(
    <div data-page-header-action className={classes("page-header-action flex items-center", className)}>
      {children}
    </div>,
    slot,
  );
}
