import { CATEGORY_ACTIONS } from "../keys/shortcutTable";
import { translate } from "../locales";

/** A category's key is named after the category that it chooses, which its action's name may not be. */
export function shortcutLabel(action: string, categories: { name: string }[]) {
  const category = categories[CATEGORY_ACTIONS.indexOf(action)];
  return category ? `Show ${category.name}` : translate(`pages.settings.shortcuts.actions.${action}`);
}
