import type { ReactNode } from "react";

/** What scrolls below the header. It has no room of its own above and below, for things stick to its edges. */
export const DetailBody = ({ children }: { children: ReactNode }) => (
  <div className="min-h-0 flex-1 overflow-y-auto overscroll-contain px-5 max-lg:px-[max(16px,calc(50%-340px))]">
    {children}
  </div>
);
