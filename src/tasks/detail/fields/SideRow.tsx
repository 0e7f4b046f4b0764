import type { ReactNode } from "react";

interface SideRowProps {
  icon: ReactNode;
  children: ReactNode;
  /** Always there for touch and keyboard, otherwise while the pointer is over the row. */
  actions: ReactNode;
}

/** Something that belongs to a task, with what can be done to it at the end. */
export const SideRow = ({ icon, children, actions }: SideRowProps) => (
  <li className="group flex h-10 items-center gap-2 rounded-lg bg-panel pr-1 pl-3 text-sm transition-colors hover:bg-hover max-md:h-11 max-md:pr-0">
    <span className="shrink-0 text-faint">{icon}</span>
    <div className="flex h-full min-w-0 flex-1 items-center gap-2">{children}</div>
    <div className="flex shrink-0 items-center opacity-0 transition-opacity focus-within:opacity-100 group-hover:opacity-100 [@media(hover:none)]:opacity-100">
      {actions}
    </div>
  </li>
);
