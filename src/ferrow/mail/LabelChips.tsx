import type { MailLabel } from "common/webmail";
import { Tooltip, TooltipContent, TooltipTrigger } from "../core/kit/tooltip";
import { NO_SEARCH, useSearchValue } from "../core/search/search-state";
import { hasTerm, toggleTerm } from "./search-terms";

/** A press turns the search for its label on or off. */
function LabelChip({ label: { name, color } }: { label: MailLabel }) {
  const [{ value }, setSearch] = useSearchValue();
  const term = `label:${name}`;
  return (
    <button
      type="button"
      aria-pressed={hasTerm(value, term)}
      className="label-chip"
      style={color && { backgroundColor: color.backgroundColor, color: color.textColor }}
      onClick={(event) => {
        event.stopPropagation();
        setSearch({ ...NO_SEARCH, value: toggleTerm(value, term) });
      }}
    >
      {name}
    </button>
  );
}

const chipsOf = (labels: MailLabel[]) => labels.map((label) => <LabelChip key={label.id} label={label} />);

export function LabelChips({ labels, count = 1 }: { labels: MailLabel[]; count?: number }) {
  if (labels.length === 0) return null;
  const rest = labels.slice(count);
  return (
    <span className="flex max-w-1/2 shrink-0 items-center gap-1">
      {chipsOf(labels.slice(0, count))}
      {rest.length > 0 && (
        <Tooltip delayDuration={0}>
          <TooltipTrigger className="label-chip shrink-0 bg-hover text-muted">+{rest.length}</TooltipTrigger>
          <TooltipContent side="top" align="end" className="flex flex-wrap gap-1 p-1.5">
            {chipsOf(rest)}
          </TooltipContent>
        </Tooltip>
      )}
    </span>
  );
}
