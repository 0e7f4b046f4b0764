export {
  getLunarYearMonths,
  LUNAR_DAY_NAMES,
  LUNAR_MAX_YEAR,
  LUNAR_MIN_YEAR,
  LUNAR_MONTH_NAMES,
  type LunarDate,
  lunarToSolar,
  solarToLunar,
} from "./calendar";
export {
  type AnniversaryTiming,
  formatLunarDate,
  lunarLabelOfDate,
  nextAnniversaryOccurrence,
} from "./occurrences";
