import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";

interface FieldRowProps {
  label: string;
  icon?: LucideIcon;
  children: ReactNode;
}

/** A name with its value at the end of the line. Rows without an icon stand under the name of one that has it. */
export const FieldRow = ({ label, icon: Icon, children }: FieldRowProps) => (
  <div className="-mr-2 flex h-10 items-center text-sm max-md:h-12 max-md:text-base">
    <span className="w-6.5 shrink-0 text-faint">{Icon && <Icon size={16} />}</span>
    <span className="mr-auto shrink-0 text-muted">{label}</span>
    {children}
  </div>
);
