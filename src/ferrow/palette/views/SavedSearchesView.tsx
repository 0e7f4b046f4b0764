/*
 * Lists the stored searches, runs one on a click, and stores the current search under a name.
 * Storage leads and the local state follows: each change is written first and the whole list is
 * then read back. A search that is run goes through applySearch, which adds the terms of the
 * active filters that stay.
 */
import { Trash2 } from "lucide-react";
import { type FormEvent, useState } from "react";
import { Button, IconButton } from "../../core/kit/Button";
import { Input } from "../../core/kit/controls";
import { ScrollArea } from "../../core/kit/display";
import { useSearchValue } from "../../core/search/search-state";
import { addSavedSearch, deleteSavedSearch, loadSavedSearches } from "../../core/search/stored-searches";
import { changePalette, usePalette } from "../palette-state";
import { applySearch } from "../searching";
import { TitleBar } from "./bars";

export function SavedSearchesView() {
  const { saveName } = usePalette();
  // While no search is in force this is empty, and the form for saving is not drawn.
  const [{ value: current }] = useSearchValue();
  // The function is passed uncalled, so that React reads the storage on the first render only.
  const [searches, setSearches] = useState(loadSavedSearches);

  function save(event: FormEvent) {
    event.preventDefault();
    // One reading of the clock serves both the id and createdAt, so the two name the same instant.
    const now = new Date();
    // The id counts milliseconds, as in saved-1700000000000. It is the row's React key and what
    // remove deletes by, so it has to differ between searches.
    addSavedSearch({
      id: `saved-${now.getTime()}`,
      name: saveName.trim(),
      query: current,
      createdAt: now.toJSON(),
    });
    // Has to come after the write, or the list would lack the new search.
    setSearches(loadSavedSearches());
    // The empty name disables the button again, so a second Enter does not store the search twice.
    changePalette({ saveName: "" });
  }

  function remove(id: string) {
    deleteSavedSearch(id);
    setSearches(loadSavedSearches());
  }

  return (
    <>
      <TitleBar>Saved Searches</TitleBar>
      {current && (
        <form className="flex gap-2 px-4 pt-3" onSubmit={save}>
          <Input
            autoFocus
            placeholder="Name this search..."
            className="min-w-0 flex-1"
            value={saveName}
            onChange={({ target }) => changePalette({ saveName: target.value })}
          />
          <Button type="submit" disabled={!saveName.trim()}>
            Save Current
          </Button>
        </form>
      )}
      <ScrollArea className="h-100 p-2">
        {searches.length === 0 && (
          <p className="py-8 text-center text-muted text-sm">No saved searches yet</p>
        )}
        {searches.map(({ id, name, query }) => (
          <div key={id} className="group flex items-center rounded-md pr-1 hover:bg-hover">
            <button
              type="button"
              className="min-w-0 flex-1 rounded-md px-2 py-1.5 text-left"
              onClick={() => applySearch(query)}
            >
              <span className="block truncate text-sm">{name}</span>
              <span className="block truncate text-faint text-xs">{query}</span>
            </button>
            <IconButton
              label={`Delete ${name}`}
              className="pointer-fine:opacity-0 focus-visible:opacity-100 group-hover:opacity-100"
              onClick={() => remove(id)}
            >
              <Trash2 />
            </IconButton>
          </div>
        ))}
      </ScrollArea>
    </>
  );
}
