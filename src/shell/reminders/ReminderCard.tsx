import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";

interface ReminderCardProps {
  icon: LucideIcon;
  /** The line above the title. */
  label: string;
  title: string;
  details?: ReactNode;
  /** Stands in the upper corner. */
  corner?: ReactNode;
  children: ReactNode;
}

export const ReminderCard = ({ icon: Icon, label, title, details, corner, children }: ReminderCardProps) => (
  <article className="starting:translate-y-2 rounded-xl border border-line bg-raised p-3 shadow-floating transition duration-160 ease-out starting:opacity-0">
    <div className="flex gap-3">
      <span className="flex size-9 shrink-0 items-center justify-center rounded-lg bg-accent-soft text-accent">
        <Icon size={18} strokeWidth={1.75} aria-hidden="true" />
      </span>
      <div className="min-w-0 flex-1">
        <p className="text-muted text-xs">{label}</p>
        <h2 className="wrap-anywhere mt-0.5 font-medium">{title}</h2>
        {details}
      </div>
      {corner}
    </div>
    <div className="mt-3 flex gap-2">{children}</div>
  </article>
);
