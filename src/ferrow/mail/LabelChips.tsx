/*
 * Shows the first labels of a mail as chips and gathers the others behind a "+n" that opens them
 * in a tooltip. Each chip reads and writes the shared search, so its pressed state follows the
 * search however that was changed. Clicks are kept from the elements around, since the chips can
 * stand in a row that opens its mail.
 */
import type { MailLabel } from "common/webmail";
import { type MouseEvent, useState } from "react";
import { Tooltip, TooltipContent, TooltipTrigger } from "../core/kit/tooltip";
import { NO_SEARCH, useSearchValue } from "../core/search/search-state";
import { hasTerm, toggleTerm } from "./search-terms";

/** A press turns the search for its label on or off. */
function LabelChip({ label: { name, color } }: { label: MailLabel }) {
  const [{ value }, setSearch] = useSearchValue();
  // The same string is tested and toggled, so both must be built alike: a label "Work" gives
  // "label:Work".
  const term = `label:${name}`;
  return (
    <button
      type="button"
      aria-pressed={hasTerm(value, term)}
      className="label-chip"
      style={color && { backgroundColor: color.backgroundColor, color: color.textColor }}
      onClick={(event) => {
        event.stopPropagation();
        // Spreading NO_SEARCH first resets the other parts of the search; only the text, with this
        // term added or removed, is carried over.
        setSearch({ ...NO_SEARCH, value: toggleTerm(value, term) });
      }}
    >
      {name}
    </button>
  );
}

const chipsOf = (labels: MailLabel[]) => labels.map((label) => <LabelChip key={label.id} label={label} />);

export function LabelChips({ labels, count = 1 }: { labels: MailLabel[]; count?: number }) {
  // Held here so that hovering, through onOpenChange, and pressing, through showRest, steer the
  // same tooltip. The hook has to stand before the early return, as hooks must run in the same
  // order on each render.
  const [showsRest, setShowsRest] = useState(false);
  if (labels.length === 0) return null;
  // With three labels and a count of 1, one chip is shown and the trigger reads "+2".
  const rest = labels.slice(count);

  /** A finger can't rest on the number, and would open the mail. */
  function showRest(event: MouseEvent) {
    event.preventDefault();
    event.stopPropagation();
    setShowsRest(true);
  }

  return (
    <span className="flex max-w-full shrink-0 items-center gap-1 [.thread-row_&]:max-w-1/2">
      {chipsOf(labels.slice(0, count))}
      {rest.length > 0 && (
        <Tooltip delayDuration={0} open={showsRest} onOpenChange={setShowsRest}>
          <TooltipTrigger
            className="label-chip shrink-0 bg-hover text-muted"
            // With the focus here, a press on one of the labels would close them.
            onPointerDown={(event) => event.preventDefault()}
            onClick={showRest}
          >
            +{rest.length}
          </TooltipTrigger>
          <TooltipContent
            side="top"
            align="end"
            className="flex flex-wrap gap-1 p-1.5"
            onClick={(event) => event.stopPropagation()}
          >
            {chipsOf(rest)}
          </TooltipContent>
        </Tooltip>
      )}
    </span>
  );
}
