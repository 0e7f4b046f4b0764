import { toLocalDateText } from "common/days";
import { parseJsonList } from "common/json";
import type { Level } from "common/tasks";
import { addDays } from "date-fns";

import type { TasksState } from "../state/state";

/** What quick add held when it was saved, to be used again on another day. */
export interface TodoTaskTemplate {
  id: string;
  name: string;
  title: string;
  importance: Level;
  urgency: Level;
  listId: number | null;
  tags: string[];
  /** Counted from the day of use. */
  dateMode: "today" | "tomorrow" | "week" | "none";
}

type QuickAddFields = Pick<
  TasksState,
  | "quickAddText"
  | "quickAddImportance"
  | "quickAddUrgency"
  | "quickAddListId"
  | "quickAddTags"
  | "quickAddDate"
  | "quickAddDateSet"
>;

const DAYS = { today: 0, tomorrow: 1, week: 7 };
const dayOf = (mode: keyof typeof DAYS, now: Date) => toLocalDateText(addDays(now, DAYS[mode]));

export const readTaskTemplates = (text: string) => parseJsonList(text) as TodoTaskTemplate[];

export function templateOf(fields: QuickAddFields, name: string, now = new Date()): TodoTaskTemplate {
  const { quickAddDate: date, quickAddDateSet } = fields;
  const modes = Object.keys(DAYS) as (keyof typeof DAYS)[];
  return {
    id: `template-${now.getTime()}`,
    name,
    title: fields.quickAddText.trim(),
    importance: fields.quickAddImportance,
    urgency: fields.quickAddUrgency,
    listId: fields.quickAddListId,
    tags: fields.quickAddTags,
    dateMode: (quickAddDateSet && modes.find((mode) => dayOf(mode, now) === date)) || "none",
  };
}

export const quickAddOf = (template: TodoTaskTemplate, now = new Date()): QuickAddFields => ({
  quickAddText: template.title,
  quickAddImportance: template.importance,
  quickAddUrgency: template.urgency,
  quickAddListId: template.listId,
  quickAddTags: template.tags,
  quickAddDate: template.dateMode === "none" ? "" : dayOf(template.dateMode, now),
  quickAddDateSet: template.dateMode !== "none",
});
