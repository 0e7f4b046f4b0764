import { quadrantOf } from "common/task-codes";
import type { Level, Priority, QuadrantKey } from "common/tasks";

type Flag = Level | null | undefined;

// One value each for light and dark: 3:1 or more against both pages.
const RED = "#e5484d";
const BLUE = "#4c78f0";
const ORANGE = "#d97706";
const GREY = "#868a99";

export interface QuadrantStyle {
  label: string;
  color: string;
  /** The place of the quadrant in every order by priority. */
  rank: number;
}

export const QUADRANT_STYLES: Record<QuadrantKey, QuadrantStyle> = {
  "high-high": { label: "重要且紧急", color: RED, rank: 0 },
  "high-low": { label: "重要不紧急", color: BLUE, rank: 1 },
  "low-high": { label: "紧急不重要", color: ORANGE, rank: 2 },
  "low-low": { label: "不紧急不重要", color: GREY, rank: 3 },
};

/** The quadrant of two flags; a missing flag reads as low. */
export function quadrantKeyOf(importance: Flag, urgency: Flag): QuadrantKey {
  const key: QuadrantKey = `${importance || "low"}-${urgency || "low"}`;
  return Object.hasOwn(QUADRANT_STYLES, key) ? key : "low-low";
}

export const quadrantStyle = (importance: Flag, urgency: Flag) =>
  QUADRANT_STYLES[quadrantKeyOf(importance, urgency)];

export const PRIORITY_STYLES: Record<Priority, { label: string; color: string }> = {
  high: { label: "高", color: RED },
  medium: { label: "中", color: ORANGE },
  low: { label: "低", color: BLUE },
  none: { label: "无", color: GREY },
};

export const PRIORITY_OPTIONS = (["high", "medium", "low", "none"] as const).map((value) => {
  const { importance, urgency } = quadrantOf(value);
  return {
    value,
    label: PRIORITY_STYLES[value].label,
    quadrant: quadrantStyle(importance, urgency).label,
  };
});
