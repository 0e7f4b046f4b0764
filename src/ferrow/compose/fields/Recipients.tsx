/*
 * Stacks the recipient rows of a mail, with the warning that automatedWarning derives from the
 * first list below them. The first row is always there; the other two follow flags in the
 * composer's store. The toggles at the end of the first row flip those flags and then move the
 * focus to where writing goes on.
 */
import { TriangleAlert } from "lucide-react";
import type { MouseEvent, ReactNode } from "react";
import { flushSync } from "react-dom";
import { Button } from "../../core/kit/Button";
import { automatedWarning } from "../rules/recipients";
import { useComposer, useComposerState } from "../state/context";
import { RecipientRow } from "./RecipientRow";

const FLAGS = { cc: "showsCc", bcc: "showsBcc" } as const;

/**
 * Changes nothing but the flag, so closing a row does not itself clear the addresses in the store.
 */
function RowToggle({ field, children }: { field: keyof typeof FLAGS; children: string }) {
  const { store } = useComposer();
  const flag = FLAGS[field];
  const isShown = useComposerState((state) => state[flag]);

  function toggle({ currentTarget }: MouseEvent<HTMLElement>) {
    // Limits the search to the composer around this button, as another one on the page would have
    // rows with the same data-field.
    const composer = currentTarget.closest("[data-composer]");
    // Renders before the next line runs. With an ordinary batched update, the input of a row being
    // opened would not be in the document yet, and that of a closing one would still be found.
    flushSync(() => store.setState({ [flag]: !isShown }));
    const input = composer?.querySelector<HTMLElement>(`[data-field=${field}] input`);
    // Whoever opens a row writes in it next. One that closes may have had the focus.
    if (input) input.focus();
    else if (document.activeElement === document.body) currentTarget.focus();
  }

  return (
    <Button variant="ghost" size="xs" className="px-2 font-normal" aria-pressed={isShown} onClick={toggle}>
      {children}
    </Button>
  );
}

interface RecipientsProps {
  displayNames?: ReadonlyMap<string, string>;
  takesFocus: boolean;
  /** Stands at the end of the first row. */
  children: ReactNode;
}

export function Recipients({ displayNames, takesFocus, children }: RecipientsProps) {
  const showsCc = useComposerState((state) => state.showsCc);
  const showsBcc = useComposerState((state) => state.showsBcc);
  const warning = automatedWarning(useComposerState((state) => state.to));
  return (
    <>
      <RecipientRow field="to" displayNames={displayNames} takesFocus={takesFocus}>
        <RowToggle field="cc">Cc</RowToggle>
        <RowToggle field="bcc">Bcc</RowToggle>
        {children}
      </RecipientRow>
      {showsCc && <RecipientRow field="cc" displayNames={displayNames} />}
      {showsBcc && <RecipientRow field="bcc" displayNames={displayNames} />}
      {warning && (
        <p className="wrap-anywhere flex gap-2 bg-warning-soft px-5 py-2 text-warning text-xs">
          <TriangleAlert aria-hidden className="size-4 shrink-0" />
          {warning}
        </p>
      )}
    </>
  );
}
