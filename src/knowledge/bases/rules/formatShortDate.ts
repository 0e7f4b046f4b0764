/*
 * Formats a time as month and day, whether "T" or a space separates date and time.
 */
import { formatMonthDay } from "@/core/format/dates";

export const formatShortDate = (time: string) =>
  formatMonthDay(time.includes("T") ? time : time.replace(" ", "T"));
