import type { MailCategory } from "common/webmail-settings";
import { useEffect, useLayoutEffect } from "react";
import { useAddressKey } from "../../core/address";
import { ALL_MAIL, buildCategorySearch, parseCategoryParam } from "../../core/search/category-queries";
import { NO_SEARCH, useSearchValue } from "../../core/search/search-state";
import { useMailCategories } from "./useMailCategories";

const WITHOUT_CATEGORIES = ["draft", "spam", "sent", "archive", "bin"];

/** "All Mail" alone narrows nothing. */
export const searchOfSelection = (ids: string[], categories: MailCategory[]) =>
  ids.every((id) => id === ALL_MAIL) ? "" : buildCategorySearch(ids, categories);

/** Keeps the search text in step with the categories in the address. */
export function CategorySearch({ folder }: { folder: string }) {
  const categories = useMailCategories();
  const ids = parseCategoryParam(useAddressKey("category"));
  const [{ value }, setSearch] = useSearchValue();

  const wanted = WITHOUT_CATEGORIES.includes(folder) ? "" : searchOfSelection(ids, categories);
  useEffect(() => {
    if (wanted && !value) setSearch({ ...NO_SEARCH, value: wanted });
  }, [wanted, value, setSearch]);

  // Taken along to where the category is not chosen, its "NOT is:sent" would make the sent mail look empty.
  const query = buildCategorySearch(ids, categories);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it also runs when a folder is left
  useLayoutEffect(
    () => () => setSearch((search) => (search.value && search.value.trim() === query ? NO_SEARCH : search)),
    [folder, query, setSearch],
  );
  return null;
}
