import { useStore } from "zustand";
import { classes, keepFocus } from "@/core/ui";
import { SEARCH_TYPE_LABELS, type SearchFilter } from "./results";
import { activeFilter, type GlobalSearch } from "./search-state";

const FILTERS = Object.keys(SEARCH_TYPE_LABELS) as SearchFilter[];

/** One chip for each kind among the hits. */
export function SearchFilters({ search }: { search: GlobalSearch }) {
  const state = useStore(search);
  const { results, loading, error } = state;
  if (results.length === 0 || loading || error) return null;
  const countOf = (filter: SearchFilter) =>
    filter === "all" ? results.length : results.filter(({ type }) => type === filter).length;
  const active = activeFilter(state);

  return (
    <fieldset
      aria-label="结果类型"
      className="flex shrink-0 gap-1 overflow-x-auto border-line border-b px-3 py-2 max-md:py-0"
    >
      {FILTERS.filter(countOf).map((filter) => (
        <button
          key={filter}
          type="button"
          aria-pressed={filter === active}
          // The arrow keys stay with the field.
          onMouseDown={keepFocus}
          onClick={() => search.choose(filter)}
          className="group flex shrink-0 items-center max-md:h-11"
        >
          <span
            className={classes(
              "h-6 rounded-full px-2.5 text-sm leading-6 transition-colors",
              filter === active
                ? "bg-accent-soft font-medium text-accent"
                : "text-muted group-hover:bg-hover group-hover:text-ink",
            )}
          >
            {SEARCH_TYPE_LABELS[filter]} {countOf(filter)}
          </span>
        </button>
      ))}
    </fieldset>
  );
}
