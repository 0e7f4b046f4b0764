/*
 * Lists the user's labels whose names contain the typed text and searches for the one chosen. The
 * chosen label becomes an active filter through applyFilters, beside those of other types. Back
 * leads to the filter view, not to the main one.
 */
import { useLabels } from "../../core/data/labels";
import { Command, CommandItem, CommandList } from "../../core/kit/command";
import { Failed } from "../../core/kit/states";
import { showView, usePalette } from "../palette-state";
import { contains, createFilter } from "../search-filters";
import { applyFilters } from "../searching";
import { InputBar, Spinner } from "./bars";

export function LabelsView() {
  const { searchText } = usePalette();
  const { data, userLabels, error, refetch } = useLabels();
  const shown = userLabels.filter(({ name }) => contains(name, searchText));

  // Without labels there are three cases: loaded data gives the hint, an error without data gives
  // the retry, and neither gives the spinner. A label without a name is still listed, but choosing
  // it does nothing, as there is no name to search for.
  return (
    <Command label="Labels">
      <InputBar onBack={() => showView("filter")} />
      <CommandList className="h-100 max-h-none p-2">
        {userLabels.length === 0 && (
          <div className="py-8 text-center text-muted text-sm">
            {data && "No labels found. Create labels in Gmail to use them here."}
            {!data && (error ? <Failed onRetry={() => refetch()}>{error.message}</Failed> : <Spinner />)}
          </div>
        )}
        {shown.map(({ id, name, color }) => (
          <CommandItem
            key={id}
            value={id}
            onSelect={() => name && applyFilters(createFilter("label", `label:${name}`, `Label: ${name}`))}
          >
            {color && (
              <span
                className="size-3 shrink-0 rounded-full ring ring-line-strong"
                style={{ backgroundColor: color.backgroundColor }}
              />
            )}
            <span className="truncate">{name || "Unnamed Label"}</span>
          </CommandItem>
        ))}
      </CommandList>
    </Command>
  );
}
