import { PlainText } from "./PlainText";

/**
 * A text at one revision, on a grey ground that sets it apart from the dialog around it. It takes the focus, since only
 * then can a dialog without any other control be scrolled by keyboard.
 */
export const SnapshotText = ({ heading, children }: { heading?: string; children: string }) => (
  <section aria-label={heading} className="flex min-w-0 flex-col gap-2">
    {heading && <h3 className="font-medium text-muted text-sm">{heading}</h3>}
    <PlainText tabIndex={0} className="flex-1 rounded-lg bg-panel px-4 py-3">
      {children}
    </PlainText>
  </section>
);
