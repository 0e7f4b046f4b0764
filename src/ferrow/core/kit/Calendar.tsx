/*
 * Shows a month in which one day can be picked, with weeks that begin on Monday, by giving
 * `DayPicker` its own set of classes.
 */
import { DayPicker, type Matcher } from "react-day-picker";

interface CalendarProps {
  selected?: Date;
  /** Without a day when the selected one is picked again. */
  onSelect(day: Date | undefined): void;
  disabled?: Matcher;
  autoFocus?: boolean;
}

/**
 * A square of 2rem that grows to 2.75rem on narrow screens, to be easier to hit with a finger.
 */
const STEP = "grid size-8 place-items-center rounded-md hover:bg-hover max-md:size-11";

/**
 * The `selected` class lands on the day's cell, not on its button: `*:` hands the colours down to
 * the button, and `!` keeps its hover colour from covering them.
 */
const LOOKS = {
  months: "relative mx-auto w-fit text-sm",
  nav: "absolute inset-x-0 top-0 flex justify-between",
  button_previous: STEP,
  button_next: STEP,
  chevron: "size-4 fill-muted",
  month_caption: "grid h-8 place-items-center font-medium max-md:h-11",
  weekday: "h-8 font-normal text-faint text-xs",
  day: "p-0",
  day_button: "size-9 rounded-md not-disabled:hover:bg-hover disabled:opacity-30 max-md:size-11",
  today: "font-semibold text-accent",
  selected: "*:bg-accent! *:text-on-accent",
};

export const Calendar = (props: CalendarProps) => (
  <DayPicker mode="single" weekStartsOn={1} classNames={LOOKS} {...props} />
);
