/*
 * A form that gathers text, option and date filters and applies them together as one search. What
 * is entered lives in the palette state as builderFields, keyed by filter id, and not in the
 * component. The same call to builderFilters makes the filters to apply and, by giving none, keeps
 * the button disabled.
 */
import type { ChangeEvent, FormEvent } from "react";
import { Button } from "../../core/kit/Button";
import { Checkbox, Input, Label } from "../../core/kit/controls";
import { ScrollArea, Separator } from "../../core/kit/display";
import { changePalette, usePalette } from "../palette-state";
import { builderFilters, optionFilters, textFilters } from "../search-filters";
import { applyFilters } from "../searching";
import { TitleBar } from "./bars";

const DAY_FIELDS = [
  { id: "after", name: "After" },
  { id: "before", name: "Before" },
];

export function FilterBuilderView() {
  const { builderFields: fields } = usePalette();
  // Each value is a string, and the other fields are copied along so that one change does not drop
  // them. An option is "true" when ticked and "" when not, and Boolean reads the latter as false.
  const enter = (id: string, value: string) => changePalette({ builderFields: { ...fields, [id]: value } });
  // A field that was not touched yet is undefined; the empty string keeps its input controlled
  // from the first render on.
  const bound = (id: string) => ({
    value: fields[id] ?? "",
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => enter(id, target.value),
  });

  function apply(event: FormEvent) {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault();
    applyFilters(...builderFilters(fields));
  }

  return (
    <form className="flex min-h-0 flex-col" onSubmit={apply}>
      <TitleBar>Filter Builder</TitleBar>
      <ScrollArea className="space-y-3 px-4 py-3 md:max-h-100">
        {textFilters.map(({ id, name }) => (
          <Label key={id} className="flex items-center">
            <span className="w-18 shrink-0">{name}</span>
            <Input
              autoFocus={id === "from"}
              placeholder={`Enter ${id}...`}
              className="min-w-0 flex-1 font-normal"
              {...bound(id)}
            />
          </Label>
        ))}
        <Separator />
        <h4 className="text-faint text-xs">Options</h4>
        <div className="flex flex-wrap gap-x-6">
          {optionFilters.map(({ id, name }) => (
            <Label key={id} className="flex items-center gap-2 font-normal max-md:min-h-11">
              <Checkbox
                checked={Boolean(fields[id])}
                onCheckedChange={(isTicked) => enter(id, isTicked ? "true" : "")}
              />
              {name}
            </Label>
          ))}
        </div>
        <Separator />
        <h4 className="text-faint text-xs">Date Range</h4>
        <div className="grid grid-cols-2 gap-3">
          {DAY_FIELDS.map(({ id, name }) => (
            <Label key={id} className="mail-form-item">
              {name}
              <Input type="date" className="font-normal" {...bound(id)} />
            </Label>
          ))}
        </div>
      </ScrollArea>
      <Button type="submit" className="mx-4 mt-1 mb-4" disabled={builderFilters(fields).length === 0}>
        Apply Filters
      </Button>
    </form>
  );
}
