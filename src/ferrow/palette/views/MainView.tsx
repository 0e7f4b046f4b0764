/*
 * Shows the active filters as chips above the commands whose titles contain the typed text. Enter
 * either runs the highlighted command or, when the text names none outside the help group,
 * searches for the text itself, with AI if that is enabled. Removing a chip also takes its term
 * out of the current search, while the palette stays open.
 */
import { X } from "lucide-react";
import { useRef } from "react";
import { useLocation, useNavigate } from "react-router";
import { useIsAIEnabled } from "../../core/data/settings";
import { Button } from "../../core/kit/Button";
import { Command, CommandEmpty, CommandGroup, CommandItem, CommandList } from "../../core/kit/command";
import { Badge } from "../../core/kit/display";
import { buildPaletteCommandGroups, HELP_GROUP } from "../commands";
import { usePalette } from "../palette-state";
import { contains } from "../search-filters";
import { removeActiveFilter, runSearch, useIsSearching } from "../searching";
import { useCommandPalette } from "../useCommandPalette";
import { InputBar, keepEnter, Spinner } from "./bars";

/**
 * A click on any button in here bubbles up to onChange after the button's own handler has run.
 * That moves the focus back to the input, since a removed chip takes its focused button with it.
 */
function FilterChips({ onChange }: { onChange(): void }) {
  const { activeFilters, clearAllFilters } = useCommandPalette();
  if (activeFilters.length === 0) return null;
  return (
    <section aria-label="Active Filters" className="px-4 pt-1" onKeyDown={keepEnter} onClick={onChange}>
      <div className="flex items-center justify-between text-faint text-xs">
        Active Filters
        <Button variant="ghost" size="xs" className="-mr-2 px-2 text-xs" onClick={clearAllFilters}>
          Clear All
        </Button>
      </div>
      <ul className="flex flex-wrap gap-1.5">
        {activeFilters.map((filter) => (
          <li key={filter.id} className="flex max-w-full">
            <Badge className="h-6 shrink gap-0 overflow-hidden bg-accent-soft pr-0 text-accent max-md:h-11 max-md:pl-4">
              <span className="truncate">{filter.display}</span>
              <button
                type="button"
                aria-label={`Remove ${filter.display}`}
                className="-outline-offset-2 grid aspect-square h-full place-items-center rounded-full hover:bg-pressed"
                onClick={() => removeActiveFilter(filter)}
              >
                <X className="size-3" />
              </button>
            </Badge>
          </li>
        ))}
      </ul>
    </section>
  );
}

export function MainView() {
  // The whole menu's element, through which the input is found, as InputBar keeps the ref to its
  // input to itself.
  const menu = useRef<HTMLDivElement>(null);
  const { mainText } = usePalette();
  const isAIEnabled = useIsAIEnabled();
  const isSearching = useIsSearching();
  // A group stays in the array even when none of its commands match, so the help group is last
  // whatever was typed.
  const groups = [...buildPaletteCommandGroups(useLocation().pathname, useNavigate()), HELP_GROUP].map(
    (group) => ({
      ...group,
      commands: group.commands.filter(({ title }) => contains(title, mainText.trim())),
    }),
  );
  // The slice leaves out the help group: a text that matches only a help command still makes Enter
  // search. If a command of another group matches, InputBar gets no onEnter and leaves the key to
  // the menu, which runs its highlighted item.
  const namesCommand = groups.slice(0, -1).some(({ commands }) => commands.length > 0);

  return (
    <Command ref={menu} label="Command">
      <FilterChips onChange={() => menu.current?.querySelector("input")?.focus()} />
      <InputBar onEnter={namesCommand ? undefined : () => runSearch(mainText, isAIEnabled)} />
      <CommandList>
        <CommandEmpty>
          {isSearching ? (
            <Spinner />
          ) : (
            <>
              No results found, press <b>ENTER</b> to search for emails in this folder
            </>
          )}
        </CommandEmpty>
        {groups.map(({ heading, commands }) => (
          <CommandGroup key={heading} heading={heading}>
            {commands.map(({ title, icon, run }) => (
              <CommandItem key={title} value={`${heading} ${title}`} icon={icon} onSelect={run}>
                {title}
              </CommandItem>
            ))}
          </CommandGroup>
        ))}
      </CommandList>
    </Command>
  );
}
