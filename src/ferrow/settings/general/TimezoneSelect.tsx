/*
 * A button that opens a searchable list of the time zones known to the browser and reports the one
 * picked. The selected zone belongs to the parent; only the zone list, the open state and the
 * search text are kept here. Typing narrows the list by a substring test, and a pick goes to the
 * parent and closes the popover.
 */
import { Check, Clock, Search } from "lucide-react";
import { memo, useState } from "react";
import { Button } from "../../core/kit/Button";
import { Command, CommandEmpty, CommandInput, CommandItem, CommandList } from "../../core/kit/command";
import { Popover, PopoverContent, PopoverTrigger } from "../../core/kit/popover";
import { messages } from "../../locales";

interface TimezoneSelectProps {
  id: string;
  value: string;
  onChange(zone: string): void;
}

export const TimezoneSelect = memo(function TimezoneSelect({ id, value, onChange }: TimezoneSelectProps) {
  // The initialiser function makes Intl build the long list once per mount; a plain call would
  // repeat it at each render, and so at each key typed into the search.
  const [zones] = useState(() => Intl.supportedValuesOf("timeZone"));
  const [isOpen, setOpen] = useState(false);
  // Compared in lower case on both sides, anywhere in the name: "berl" keeps "Europe/Berlin".
  const [search, setSearch] = useState("");
  const prompt = messages["pages.settings.general.selectTimezone"]();

  // Each item passes its own `zone`, so the parent gets the name exactly as Intl spells it,
  // whatever letter case was typed.
  function choose(zone: string) {
    onChange(zone);
    setOpen(false);
  }

  return (
    <Popover open={isOpen} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <Button
          id={id}
          variant="outline"
          className="mail-settings-select kit-select justify-start pl-[9px] font-normal max-md:text-[16px]"
        >
          <Clock className="text-muted" />
          <span className="truncate">{value}</span>
        </Button>
      </PopoverTrigger>
      <PopoverContent align="end" aria-label={prompt} className="flex w-70 flex-col p-0">
        <Command label={prompt}>
          <div className="mail-command-bar h-10 px-3">
            <Search />
            <CommandInput placeholder={prompt} value={search} onValueChange={setSearch} />
          </div>
          <CommandList className="h-75 p-1">
            <CommandEmpty>{messages["pages.settings.general.noResultsFound"]()}</CommandEmpty>
            {zones
              .filter((zone) => zone.toLowerCase().includes(search.toLowerCase()))
              .map((zone) => (
                <CommandItem key={zone} value={zone} onSelect={() => choose(zone)}>
                  <span className={zone === value ? "font-medium text-accent" : undefined}>{zone}</span>
                  {zone === value && <Check className="ml-auto text-accent" />}
                </CommandItem>
              ))}
          </CommandList>
        </Command>
      </PopoverContent>
    </Popover>
  );
});
