import { PlainText } from "./PlainText";

/** A source's text at one revision, on a grey ground that sets it apart from the dialog around it. */
export const SnapshotText = ({ heading, children }: { heading?: string; children: string }) => (
  <section aria-label={heading} className="flex min-w-0 flex-col gap-2">
    {heading && <h3 className="font-medium text-muted text-sm">{heading}</h3>}
    <PlainText className="flex-1 rounded-lg bg-panel px-4 py-3">{children}</PlainText>
  </section>
);
