export { CalendarViewPreview } from "./CalendarViewPreview";
export { type BrazilHoliday, holidaysInRange } from "./holidays";
export { lunarDayLabel } from "./lunarDayLabel";
export {
  type CalendarRangeData,
  calendarRangeKey,
  fetchCalendarRange,
  invalidateCalendarCache,
  peekCalendarRange,
  prefetchCalendarRange,
} from "./range-cache";
export {
  CALENDAR_DRAG_TYPE,
  CALENDAR_REPEAT_OPTIONS,
  calendarItemKey,
  EVENT_COLORS,
  HOUR_HEIGHT,
  isExternalEvent,
  minutesToTime,
  parseDateInput,
  WEEKDAY_LABELS,
} from "./time-grid";
export {
  CALENDAR_VIEWS,
  type CalendarRange,
  type CalendarView,
  getViewRange,
  normaliseCalendarView,
} from "./views";
