/*
 * Offers the filters that match the typed text, and also takes that text as the value of a text
 * filter or as part of a known address. A choice leads to the labels view, to a date picker drawn
 * in place of the list, or straight to a search. The text is shared through the palette state,
 * while the open picker is local to this view.
 */
import { AtSign, Info } from "lucide-react";
import { useState } from "react";
import { Command, CommandEmpty, CommandGroup, CommandItem, CommandList } from "../../core/kit/command";
import { changePalette, showView, usePalette } from "../palette-state";
import { knownAddresses, useQuickResultPool } from "../quick-results";
import {
  contains,
  createFilter,
  type FilterDefinition,
  filterOf,
  matchingFilters,
  textFilters,
} from "../search-filters";
import { applyFilters } from "../searching";
import { InputBar } from "./bars";
import { DatePicker, type DatePickerKind } from "./DatePicker";

/**
 * Hints on the syntax only: their items are disabled and cannot be chosen.
 */
const EXAMPLES = ["after:2024/01/01", "from:anna@example.com"];

export function FilterView() {
  const { searchText: text } = usePalette();
  const [picker, setPicker] = useState<DatePickerKind>();
  const addresses = knownAddresses(useQuickResultPool()).filter((address) => contains(address, text));
  const closePicker = () => setPicker(undefined);

  // The checks go from the special needs to the plain case: a label has its own view, and what is
  // neither label nor text names a kind of date picker. A filter that needs text does nothing
  // while the input is blank; one without needs applies at once.
  function choose(filter: FilterDefinition) {
    // The word that found this filter is not the name of a label.
    if (filter.needs === "label") changePalette({ view: "labels", searchText: "" });
    else if (filter.needs && filter.needs !== "text") setPicker(filter.needs);
    else if (text.trim() || !filter.needs) applyFilters(filterOf(filter, text));
  }

  // The prefix keeps these values apart from the bare ids of the matching filters, as "term from"
  // and "from".
  const terms = textFilters.map((filter) => (
    <CommandItem
      key={filter.id}
      value={`term ${filter.id}`}
      icon={filter.icon}
      onSelect={() => choose(filter)}
    >
      <span className="truncate">
        {filter.name}: {text}
      </span>
    </CommandItem>
  ));
  // With eight matching addresses only the first five are offered.
  const senders = addresses.slice(0, 5).map((address) => (
    <CommandItem
      key={address}
      value={`address ${address}`}
      icon={AtSign}
      onSelect={() => applyFilters(createFilter("from", `from:${address}`, `From: ${address}`))}
    >
      <span className="truncate">{address}</span>
    </CommandItem>
  ));

  // The key changes with the picker, so the menu and its input mount anew when it opens or closes.
  // Back closes an open picker first and leaves for the main view only from the list.
  return (
    <Command key={picker} label="Filter Emails">
      <InputBar onBack={picker ? closePicker : () => showView("main")} />
      {picker ? (
        <>
          <DatePicker kind={picker} onClose={closePicker} />
          {/* The input names it as its own. */}
          <CommandList hidden />
        </>
      ) : (
        <CommandList>
          <CommandEmpty>No filters found</CommandEmpty>
          <CommandGroup heading={text ? "Matching Filters" : "Available Filters"}>
            {matchingFilters(text).map((filter) => (
              <CommandItem
                key={filter.id}
                value={filter.id}
                icon={filter.icon}
                onSelect={() => choose(filter)}
              >
                {filter.name}
              </CommandItem>
            ))}
          </CommandGroup>
          <CommandGroup heading="Apply Search Term">{text.trim() ? [...terms, ...senders] : []}</CommandGroup>
          <CommandGroup heading="Examples">
            {EXAMPLES.filter((example) => contains(example, text)).map((example) => (
              <CommandItem key={example} value={example} icon={Info} disabled>
                {example}
              </CommandItem>
            ))}
          </CommandGroup>
        </CommandList>
      )}
    </Command>
  );
}
