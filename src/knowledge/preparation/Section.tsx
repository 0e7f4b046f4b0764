import type { ReactNode } from "react";

interface SectionProps {
  title: string;
  /** A quiet line under the title. */
  note?: string;
  actions?: ReactNode;
  children?: ReactNode;
}

/** One step of a detail pane, under a hairline. */
export const Section = ({ title, note, actions, children }: SectionProps) => (
  <section aria-label={title} className="flex flex-col gap-3 border-line border-t pt-4">
    <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
      <div className="min-w-0 flex-[1_1_8rem]">
        <h3 className="font-semibold">{title}</h3>
        {note && <p className="wrap-anywhere mt-0.5 text-muted text-sm">{note}</p>}
      </div>
      {actions && <div className="flex gap-2">{actions}</div>}
    </div>
    {children}
  </section>
);
