import { ANNIVERSARY_CATEGORIES } from "common/anniversaries";
import { SearchInput } from "@/core/ui";
import { Choices } from "../Choices";
import { type CategoryFilter, inCategory, type TimedAnniversary } from "./listing";

interface FiltersProps {
  all: TimedAnniversary[];
  category: CategoryFilter;
  setCategory(category: CategoryFilter): void;
  search: string;
  setSearch(search: string): void;
}

const FILTERS = [{ key: "all", label: "全部" }, ...ANNIVERSARY_CATEGORIES] as const;

export const AnniversaryFilters = ({ all, category, setCategory, search, setSearch }: FiltersProps) => (
  <div className="flex flex-wrap items-center justify-between gap-3 print:hidden">
    <Choices
      label="纪念日分类"
      hideLabel
      options={FILTERS.map(({ key, label }) => ({
        value: key,
        label: `${label} ${inCategory(all, key).length}`,
      }))}
      value={category}
      onChange={setCategory}
    />
    <SearchInput label="搜索纪念日" value={search} onChange={setSearch} className="w-full md:w-56" />
  </div>
);
