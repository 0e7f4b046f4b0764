/*
 * Works out the invented answers to questions about public data: reading statistics, popular
 * highlights and reviews. They come from a day, a book's number or an index, with nothing stored,
 * so asking again gives the same figures for the same input. For statistics, a mode and a moment
 * become a period, the period a list of midnights, and those midnights the bars and totals.
 * Moments and reading times are in seconds, and the present is handed in by the caller.
 */
import { DAY_MS } from "common/days";
import { groupBy } from "common/groupBy";
import { onWeReadClock, type ReadingStatsMode, weReadMidnight } from "common/reading";
import { standInName, standInTitle } from "common/stand-ins";
import { chaptersOf, type InventedBook, numberOf, opinion, passage } from "./library";

const DAY_SECONDS = DAY_MS / 1000;
/** The invented reader began on the first day of the year before last. */
const YEARS_READ = 3;
const READERS = ["小满", "阿禾", "一页", "南风"].map((name) => ({ name: standInName(name) }));
const REVIEWS = 12;
const REVIEWS_A_PAGE = 5;

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0);

/**
 * The UTC getters read the date that onWeReadClock gives, so the server's own time zone plays no
 * part.
 */
function fieldsOfDay(seconds: number) {
  const date = onWeReadClock(seconds * 1000);
  return [date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate(), date.getUTCDay()] as const;
}

/** Between none and an hour and a half, always the same for one day. */
const secondsReadOn = (midnight: number) =>
  Math.max(0, ((Math.round(midnight / DAY_SECONDS) ** 2 * 31) % 107) - 17) * 60;

/**
 * The period includes its start and leaves out its end.
 */
function periodOf(mode: ReadingStatsMode, moment: number): [from: number, until: number] {
  const [year, month, day, weekday] = fieldsOfDay(moment);
  // Sunday is weekday 0 and must close the week: (0 + 6) % 7 steps back six days. A Wednesday the
  // 2nd gives day 0, so weReadMidnight has to accept days outside the month, as it must a month of
  // 12 in December.
  const monday = day - ((weekday + 6) % 7);
  if (mode === "weekly")
    return [weReadMidnight(year, month, monday), weReadMidnight(year, month, monday + 7)];
  if (mode === "monthly") return [weReadMidnight(year, month, 1), weReadMidnight(year, month + 1, 1)];
  if (mode === "annually") return [weReadMidnight(year, 0, 1), weReadMidnight(year + 1, 0, 1)];
  return [0, Number.POSITIVE_INFINITY];
}

/**
 * Names the bar a day is counted in by that bar's first midnight: the year for overall, the month
 * for annually, otherwise the day itself.
 */
function barOf(mode: ReadingStatsMode, midnight: number) {
  const [year, month] = fieldsOfDay(midnight);
  if (mode === "overall") return weReadMidnight(year, 0, 1);
  return mode === "annually" ? weReadMidnight(year, month, 1) : midnight;
}

export function statsOf(shelf: InventedBook[], mode: ReadingStatsMode, baseTime: number, now: Date) {
  const present = now.getTime() / 1000;
  // A baseTime of 0 stands for the present.
  const [from, until] = periodOf(mode, baseTime || present);
  // Cuts off what lies before the reader began. With the present in 2025 that is 1 January 2025 -
  // 3 + 1 = 2023, which also gives the unbounded overall period a start.
  const first = Math.max(from, weReadMidnight(fieldsOfDay(present)[0] - YEARS_READ + 1, 0, 1));
  const days: number[] = [];
  // Stops at the present, so a period under way counts only its days so far and a future one has
  // none.
  for (let day = first; day < until && day <= present; day += DAY_SECONDS) days.push(day);
  const total = sum(days.map(secondsReadOn));
  const bars = [...groupBy(days, (day) => barOf(mode, day))];
  const figures = {
    readTimes: Object.fromEntries(bars.map(([start, own]) => [start, sum(own.map(secondsReadOn))])),
    totalReadTime: total,
    readDays: days.filter(secondsReadOn).length,
    dayAverageReadTime: Math.round(total / Math.max(1, days.length)),
  };
  // With nothing read there is nothing to divide up, and the answer ends with the bare figures.
  if (total === 0) return figures;

  // Splits the total into parts: of 10000 seconds the four most-noted books get 3000, 1500, 1000
  // and 750. Listening time is the remainder after reading time, so that rounding cannot make the
  // two miss the total.
  const share = (part: number) => Math.round(total * part);
  const mostRead = shelf.toSorted((one, other) => other.notes - one.notes).slice(0, 4);
  return {
    ...figures,
    readLongest: mostRead.map(({ title }, place) => ({
      book: { title },
      readTime: share(0.3 / (place + 1)),
    })),
    preferCategoryWord: standInTitle("偏爱思考与方法，也常读小说"),
    preferCategory: ["思考与方法", "小说", "历史"].map((categoryTitle, place) => ({
      categoryTitle,
      readingTime: share(0.45 - place * 0.14),
    })),
    readStat: [
      { stat: "读过", counts: `${shelf.filter(({ progress }) => progress > 0).length}本` },
      { stat: "笔记", counts: `${sum(shelf.map(({ notes }) => notes))}条` },
    ],
    wrReadTime: share(0.9),
    wrListenTime: total - share(0.9),
    preferTime: Array.from({ length: 24 }, (_, slot) => share({ 2: 0.2, 15: 0.3, 16: 0.5 }[slot] ?? 0)),
  };
}

/**
 * Positions are taken before the filter, so a mark is the same whether asked for by chapter or
 * with all: chapter 2 has index 1, a count of 960 - 137 = 823 and the range 160-190.
 */
export const popularOf = (book: InventedBook, chapterUid: string) =>
  chaptersOf(book)
    .map(({ external_uid }, index) => ({
      bookmarkId: `${book.id}-popular-${index}`,
      totalCount: 960 - index * 137,
      markText: passage(numberOf(book) * 7 + index),
      chapterUid: external_uid,
      range: `${120 + index * 40}-${150 + index * 40}`,
    }))
    .filter((item) => chapterUid === "0" || item.chapterUid === chapterUid);

/** Its id holds its number, so that it can be asked for alone. */
export const reviewOf = (index: number) => ({
  reviewId: `demo-review-${index}`,
  content: opinion(index),
  author: READERS[index % READERS.length],
  star: [100, 80, 60, 90, 20][index % 5] ?? 0,
});

/**
 * Numbers the reviews before cutting the page, so the last idx of one page is the maxIdx for the
 * next. Type 1 keeps the eight with 80 stars or more: a maxIdx of 0 gives five and says there are
 * more, 5 gives the last three. A type outside the list gives all.
 */
export function reviewsOf(type: number, maxIdx: number) {
  const all = Array.from({ length: REVIEWS }, (_, index) => reviewOf(index));
  const starred = (least: number, most: number) => all.filter(({ star }) => star >= least && star <= most);
  const ofType = [all, starred(80, 100), starred(0, 40), all.toReversed(), starred(41, 79)][type] ?? all;
  return {
    reviews: ofType
      .map((review, index) => ({ idx: index + 1, review }))
      .slice(maxIdx, maxIdx + REVIEWS_A_PAGE),
    reviewsHasMore: ofType.length > maxIdx + REVIEWS_A_PAGE,
    synckey: 1,
  };
}
