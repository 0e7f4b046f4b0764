import type { ReactNode } from "react";

/** Stands in a section without rows. */
export const NothingYet = ({ children }: { children: ReactNode }) => (
  <p className="px-2 py-1 text-faint text-sm">{children}</p>
);

export const SidebarHeading = ({ title, children }: { title: string; children?: ReactNode }) => (
  <div className="flex h-7 items-center gap-0.5 pl-2">
    <h2 className="flex-1 text-faint text-xs">{title}</h2>
    {children}
  </div>
);
