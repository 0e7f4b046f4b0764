/*
 * Frames content as a card with a title line, which may hold a description and an aside. The title
 * also names the section for screen readers. Vertical padding is added only with a description; a
 * lone title has room from the minimum height.
 */
import type { ReactNode } from "react";
import { SettingsGroupCard } from "./SettingsGroupCard";

interface TitledCardProps {
  title: string;
  desc?: string;
  /** At the end of the title's line. */
  aside?: ReactNode;
  children?: ReactNode;
}

export const TitledCard = ({ title, desc, aside, children }: TitledCardProps) => (
  <SettingsGroupCard>
    <section aria-label={title}>
      <header className={`flex min-h-12 items-center justify-between gap-2 px-4 ${desc ? "py-3" : ""}`}>
        <div className="min-w-0">
          <h3 className="font-semibold">{title}</h3>
          {desc && <p className="text-muted text-sm">{desc}</p>}
        </div>
        {aside}
      </header>
      {children}
    </section>
  </SettingsGroupCard>
);
