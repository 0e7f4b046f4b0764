import type { ReactNode } from "react";

interface CardProps {
  title: string;
  caption?: string;
  tag?: ReactNode;
  children: ReactNode;
}

export const Card = ({ title, caption, tag, children }: CardProps) => (
  <section aria-label={title} className="flex min-w-0 flex-col gap-3 rounded-lg border border-line p-4">
    <header>
      <div className="flex items-center justify-between gap-3">
        <h3 className="font-medium">{title}</h3>
        {tag}
      </div>
      {caption && <p className="text-faint text-xs leading-5">{caption}</p>}
    </header>
    {children}
  </section>
);
