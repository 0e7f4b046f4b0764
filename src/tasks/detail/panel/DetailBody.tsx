import type { ReactNode } from "react";
import "./detail.css";

/** What scrolls below the header. The caret keeps clear of the toolbar, which sticks to its lower edge. */
export const DetailBody = ({ children }: { children: ReactNode }) => (
  <div
    data-printed
    className="detail-column flex min-h-0 flex-1 scroll-pb-16 flex-col overflow-y-auto overscroll-contain *:shrink-0"
  >
    {children}
  </div>
);
