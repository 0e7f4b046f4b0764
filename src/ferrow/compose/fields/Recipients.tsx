import { TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import { Button } from "../../core/kit/Button";
import { automatedWarning } from "../rules/recipients";
import { useComposer, useComposerState } from "../state/context";
import { RecipientRow } from "./RecipientRow";

function RowToggle({ flag, children }: { flag: "showsCc" | "showsBcc"; children: string }) {
  const { store } = useComposer();
  const isShown = useComposerState((state) => state[flag]);
  return (
    <Button
      variant="ghost"
      size="xs"
      className="px-2 font-normal"
      aria-pressed={isShown}
      onClick={() => store.setState({ [flag]: !isShown })}
    >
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
        <RowToggle flag="showsCc">Cc</RowToggle>
        <RowToggle flag="showsBcc">Bcc</RowToggle>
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
