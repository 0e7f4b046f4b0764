import { ANNIVERSARY_CATEGORIES, type Anniversary } from "common/anniversaries";

export const REMINDER_DAY_OPTIONS = [
  { value: -1, label: "不提醒" },
  { value: 0, label: "当天" },
  { value: 1, label: "提前 1 天" },
  { value: 3, label: "提前 3 天" },
  { value: 7, label: "提前 7 天" },
] as const;

export const withDots = (dateText: string) => dateText.replaceAll("-", ".");

export const categoryOf = ({ category }: Anniversary) =>
  ANNIVERSARY_CATEGORIES.find(({ key }) => key === category) ?? ANNIVERSARY_CATEGORIES[3];
