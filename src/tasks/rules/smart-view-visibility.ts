import { parseJsonObject } from "common/json";
import type { TodoSmartView } from "./smart-views";

export type SmartViewVisibility = Record<TodoSmartView, "show" | "nonempty" | "hide">;

const SMART_VIEW_VISIBILITY_DEFAULTS: SmartViewVisibility = {
  inbox: "show",
  today: "show",
  tomorrow: "show",
  week: "show",
  assigned: "hide",
  all: "show",
  overdue: "nonempty",
  completed: "show",
  abandoned: "nonempty",
};

export const parseSmartViewVisibility = (text: string): SmartViewVisibility => ({
  ...SMART_VIEW_VISIBILITY_DEFAULTS,
  ...parseJsonObject(text),
  all: "show",
});
