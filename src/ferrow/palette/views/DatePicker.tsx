/*
 * Lets the user pick one day, or a start and an end, and searches with the filter made from them.
 * A single day applies as soon as it is picked, while a range waits in local state until both ends
 * are known. Both ways end in applyFilters, which also closes the palette.
 */
import { X } from "lucide-react";
import { useState } from "react";
import { IconButton } from "../../core/kit/Button";
import { Calendar } from "../../core/kit/Calendar";
import { ScrollArea } from "../../core/kit/display";
import { messages } from "../../locales";
import { dayFilter, rangeFilter } from "../search-filters";
import { applyFilters } from "../searching";
import { keepEnter } from "./bars";

export type DatePickerKind = "after" | "before" | "between";

function RangeCalendars() {
  const [{ start, end }, setRange] = useState<{ start?: Date; end?: Date }>({});

  // Each calendar passes its new day with the other's current one, so the ends can come in either
  // order. Picking March 3 as the start only stores it and bars earlier days as the end; picking
  // March 9 then applies both.
  function pick(start?: Date, end?: Date) {
    if (start && end) applyFilters(rangeFilter(start, end));
    else setRange({ start, end });
  }

  return (
    <div className="flex flex-wrap justify-around gap-y-4">
      <section aria-label="Start Date">
        <h4 className="py-1 text-center text-faint text-xs">Start Date</h4>
        <Calendar
          autoFocus
          selected={start}
          disabled={end && { after: end }}
          onSelect={(day) => pick(day, end)}
        />
      </section>
      <section aria-label="End Date">
        <h4 className="py-1 text-center text-faint text-xs">End Date</h4>
        <Calendar selected={end} disabled={start && { before: start }} onSelect={(day) => pick(start, day)} />
      </section>
    </div>
  );
}

/**
 * The day may come back undefined, hence the guard before dayFilter.
 */
export const DatePicker = ({ kind, onClose }: { kind: DatePickerKind; onClose(): void }) => (
  <ScrollArea className="px-4 pt-2 pb-4" onKeyDown={keepEnter}>
    <div className="flex items-center justify-between">
      <h3 className="font-medium text-sm">
        {kind === "between" ? "Select date range" : `Select date (${kind})`}
      </h3>
      <IconButton label={messages["common.actions.close"]()} className="-mr-2" onClick={onClose}>
        <X />
      </IconButton>
    </div>
    {kind === "between" ? (
      <RangeCalendars />
    ) : (
      <Calendar autoFocus onSelect={(day) => day && applyFilters(dayFilter(kind, day))} />
    )}
  </ScrollArea>
);
