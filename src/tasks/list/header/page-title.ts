/*
 * Picks the page's title in a fixed order: a tag wins over a list, and a list over the smart view.
 */
import { SMART_VIEWS } from "../../rules/smart-views";
import type { TasksState } from "../../state/state";

/** The name of what the page shows. */
export function pageTitle({
  selectedTag,
  selectedListId,
  lists,
  smartView,
}: Pick<TasksState, "selectedTag" | "selectedListId" | "lists" | "smartView">) {
  if (selectedTag) return `# ${selectedTag}`;
  // An id without a matching list gets the general word.
  if (selectedListId !== null) return lists.find(({ id }) => id === selectedListId)?.name ?? "清单";
  return SMART_VIEWS.find(({ key }) => key === smartView)?.title ?? "";
}
