import { isValid, parseISO } from "date-fns";
import { formatDate } from "@/core/format/dates";

/** "05-01 08:30"; what is no time stays as it came. */
export function noteTime(text: string) {
  const time = parseISO(text.replace(" ", "T"));
  return isValid(time) ? formatDate(time, "MM-dd HH:mm") : text;
}
