/*
 * Puts a title, a line of text and the view's content into a section that scrolls on its own,
 * within the height its parent gives it.
 */
import type { ReactNode } from "react";

/** A view of one scrolling column under a heading. */
export const ViewFrame = ({
  title,
  text,
  children,
}: {
  /**
   * Both the visible heading and the section's accessible name.
   */
  title: string;
  text: string;
  children: ReactNode;
}) => (
  <section aria-label={title} className="h-full overflow-y-auto">
    <div className="mx-auto flex max-w-3xl flex-col gap-5 p-4 md:p-6">
      <header>
        <h2 className="font-semibold text-xl">{title}</h2>
        <p className="text-muted text-sm">{text}</p>
      </header>
      {children}
    </div>
  </section>
);
