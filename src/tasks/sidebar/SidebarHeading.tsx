import type { ReactNode } from "react";

/** Stands in a section without rows. */
export const NothingYet = ({ children }: { children: ReactNode }) => (
  <p className="px-2 py-1 text-faint text-sm">{children}</p>
);

/** Stands in a section whose rows did not load. */
export const LoadAgain = ({ children, onClick }: { children: ReactNode; onClick(): void }) => (
  <button
    type="button"
    onClick={onClick}
    className="min-h-7 w-full rounded-md px-2 text-left text-danger text-sm hover:bg-danger-soft max-md:min-h-11 max-md:px-2.5"
  >
    {children}
  </button>
);

export const SidebarHeading = ({ title, children }: { title: string; children?: ReactNode }) => (
  <div className="flex h-7 items-center gap-0.5 pl-2">
    <h2 className="flex-1 text-faint text-xs">{title}</h2>
    {children}
  </div>
);
