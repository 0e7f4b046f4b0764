import { isRecord } from "common/json";
import { onWeReadClock, type ReadingStatsMode, weReadMidnight } from "common/reading";

/** WeRead's public data as it is relayed: any field may be missing, or of another shape. */
export type Official = Record<string, unknown>;

export const objectOf = (value: unknown): Official => (isRecord(value) ? value : {});
export const listOf = (value: unknown): Official[] => (Array.isArray(value) ? value.map(objectOf) : []);
export const textOf = (value: unknown) =>
  typeof value === "string" || typeof value === "number" ? String(value) : "";

const minutesOf = (seconds: number) => Math.round(seconds / 60);

export function formatReadingDuration(seconds: unknown) {
  if (typeof seconds !== "number") return "暂无数据";
  const minutes = Math.floor(seconds / 60);
  return `${Math.floor(minutes / 60)}小时${minutes % 60}分`;
}

/** Of a day written "2024-03-01"; 0 for none. */
export function baseTimeOf(day: string) {
  const [year, month, date] = day.split("-").map(Number);
  return year && month && date ? weReadMidnight(year, month - 1, date) : 0;
}

export function distributionBars(data: Official, mode: ReadingStatsMode) {
  const daily = Object.entries(objectOf(data.dailyReadTimes));
  const series = (daily.length > 0 ? daily : Object.entries(objectOf(data.readTimes)))
    .flatMap(([start, seconds]) => (typeof seconds === "number" ? { start: Number(start), seconds } : []))
    .sort((one, other) => one.start - other.start);
  const tallest = Math.max(1, ...series.map(({ seconds }) => seconds));

  // The periods begin at WeRead's midnight: on a clock further west each would read a day early.
  function labelOf(start: number) {
    const date = onWeReadClock(start * 1000);
    if (mode === "overall") return String(date.getUTCFullYear());
    const month = date.getUTCMonth() + 1;
    return mode === "annually" && !("dailyReadTimes" in data)
      ? `${month}月`
      : `${month}/${date.getUTCDate()}`;
  }

  return series.map(({ start, seconds }) => ({
    start,
    label: labelOf(start),
    minutes: minutesOf(seconds),
    duration: formatReadingDuration(seconds),
    height: Math.max(2, (seconds / tallest) * 100),
  }));
}

/** The first entry stands for six in the morning. */
export const preferredHours = (slots: unknown[]) =>
  slots
    .flatMap((seconds, slot) =>
      Number(seconds) > 0 ? `${(slot + 6) % 24}时 ${minutesOf(Number(seconds))}分` : [],
    )
    .join("；");

/** A review stands two levels deep in its entry, or one, or is the entry. */
export function reviewIn(entry: Official) {
  const outer = isRecord(entry.review) ? entry.review : entry;
  return isRecord(outer.review) ? outer.review : outer;
}

export const reviewIdOf = (entry: Official) =>
  textOf(objectOf(entry.review).reviewId ?? reviewIn(entry).reviewId ?? entry.reviewId);

/** Null for a page that does not move forward. */
export function nextReviewCursor(data: Official, askedAfter: number) {
  const last = Number(listOf(data.reviews).at(-1)?.idx);
  return Number.isFinite(last) && last > askedAfter ? last : null;
}

/** A review that comes again takes its old place. */
export function mergeOfficialData(shown: Official, page: Official): Official {
  const keyOf = (entry: Official) => reviewIdOf(entry) || textOf(entry.idx);
  const reviews = listOf(shown.reviews);
  for (const entry of listOf(page.reviews)) {
    const place = keyOf(entry) ? reviews.findIndex((known) => keyOf(known) === keyOf(entry)) : -1;
    reviews[place < 0 ? reviews.length : place] = entry;
  }
  return { ...page, reviews };
}
