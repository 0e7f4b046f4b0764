import type { ReactNode } from "react";
import { classes, Notice, PageHeading } from "@/core/ui";

interface FrameProps {
  title: ReactNode;
  /** A line under the title. */
  note?: string;
  action?: ReactNode;
  children: ReactNode;
}

/** The column and the head that all pages of the console share. */
export const AdminPage = ({ title, note, action, children }: FrameProps) => (
  <div className="mx-auto flex max-w-5xl flex-col gap-4 p-4 md:p-6">
    <header className="flex flex-wrap items-start justify-between gap-3">
      <PageHeading title={title}>{note}</PageHeading>
      {action}
    </header>
    {children}
  </div>
);

export const AdminSection = (props: FrameProps & { label: string; className?: string }) => (
  <section
    aria-label={props.label}
    className={classes("flex min-w-0 flex-col gap-4 rounded-lg border border-line p-4", props.className)}
  >
    <div className="flex items-start justify-between gap-3">
      <div>
        <h2 className="flex items-center gap-2 font-medium text-lg">{props.title}</h2>
        {props.note && <p className="text-muted text-sm">{props.note}</p>}
      </div>
      {props.action}
    </div>
    {props.children}
  </section>
);

/** Stays in view, since the button that caused a message may stand a screen further down. */
export const AdminMessages = ({
  error,
  notice,
  onRetry,
}: {
  error: string;
  notice: string;
  onRetry?(): void;
}) => (
  <div className="sticky top-0 z-10 -my-2 flex flex-col gap-2 bg-page py-2 empty:hidden">
    {error && (
      <Notice tone="danger" onRetry={onRetry}>
        {error}
      </Notice>
    )}
    {notice && <Notice tone="success">{notice}</Notice>}
  </div>
);
