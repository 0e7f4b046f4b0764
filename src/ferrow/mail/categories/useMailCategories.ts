/*
 * Supplies the mail categories: the server's defaults merged with the user's settings, which one
 * is the default, and their translated names. The other hooks build on `useMailCategories`, whose
 * memoised array keeps its identity until one of its two sources changes.
 */
import { useQuery } from "@tanstack/react-query";
import { useMemo } from "react";
import { useSettings } from "../../core/data/settings";
import { useRpc } from "../../core/rpc";
import { translate } from "../../locales";
import { mergeCategories } from "./mergeCategories";

/** Empty until the server's defaults are there. */
export function useMailCategories() {
  // The defaults never go stale by age, so mounting another user of this hook causes no refetch.
  const options = { staleTime: Number.POSITIVE_INFINITY };
  const defaults = useQuery(useRpc().categories.defaults.queryOptions(undefined, options)).data;
  const stored = useSettings().data?.settings.categories;
  return useMemo(() => mergeCategories(defaults, stored), [defaults, stored]);
}

/**
 * Falls back from the marked category to the first in order, then to "All Mail" while the list is
 * empty.
 */
export function useDefaultCategoryId() {
  const categories = useMailCategories();
  return (categories.find(({ isDefault }) => isDefault) ?? categories[0])?.id ?? "All Mail";
}

/**
 * Turns an id into a message key: "All Mail" becomes "all Mail", then "allMail".
 */
const nameOf = (id: string) =>
  translate(`common.mailCategories.${id.replace(/^\w+/, (word) => word.toLowerCase()).replaceAll(" ", "")}`);

/** The categories under their translated names. */
export function useCategoryDefinitions() {
  const categories = useMailCategories();
  return useMemo(
    () => categories.map((category) => ({ ...category, name: nameOf(category.id) })),
    [categories],
  );
}
