/*
 * Checks the reading rules as pure functions: when a sync is due, how jobs and shelf groups are
 * worded, which links are built, and how WeRead's statistics and reviews are reshaped. Nothing is
 * fetched; objects with just the fields a rule reads are cast to the full types. Where time
 * matters, the time zone is stubbed to one far from UTC+08:00, so a rule that fell back on the
 * browser's zone would give other results.
 */
import type { ReadingBook, ReadingSyncJob } from "common/reading";
import { afterEach, expect, test, vi } from "vitest";
import { idInQuery, yearInQuery } from "./address";
import { coverImageUrl, exportFileName, readingAppLink, readingBrowserLink, readingReaderUrl } from "./links";
import {
  baseTimeOf,
  distributionBars,
  mergeOfficialData,
  nextReviewCursor,
  preferredHours,
} from "./official";
import { shelfSections, shownBooks } from "./shelf";
import { describeJob, isAutoSyncDue, notUpdatedText } from "./sync-status";

// Puts TZ back after each test, so a stubbed zone does not reach the next one.
afterEach(() => vi.unstubAllEnvs());

const job = (status: ReadingSyncJob["status"], last_error = "") => ({ status, last_error }) as ReadingSyncJob;

// 21:30 without a zone is 13:30 UTC, so 13:44:59 is one second short of the fifteen minutes and
// 13:45:00 is exactly enough. With a Z the same text lies in the future and is not due. Unreadable
// text counts as never synced, but a paused or running job still wins over a missing time.
test.each([
  ["2024-05-01 21:30:00", "13:44:59", null, false],
  ["2024-05-01 21:30:00", "13:45:00", null, true],
  ["2024-05-01T21:30:00Z", "13:45:00", null, false],
  ["2024-05-01T10:30:00-0300", "13:45:00", job("completed"), true],
  ["yesterday", "13:45:00", null, true],
  [null, "13:45:00", job("paused"), false],
  [null, "13:45:00", job("running"), false],
])("last synced %s, at %s UTC with the job %j: due is %s", (last_sync_at, time, latest, isDue) => {
  vi.stubEnv("TZ", "America/Sao_Paulo");
  const now = Date.parse(`2024-05-01T${time}Z`);
  expect(isAutoSyncDue({ connected: true, last_sync_at }, latest, 0, now)).toBe(isDue);
  // A sync started a minute ago holds the next one back in every row, whatever last_sync_at says.
  expect(isAutoSyncDue({ connected: true, last_sync_at }, latest, now - 60_000, now)).toBe(false);
});

test("a failed job says whether to connect again, and names five of the books", () => {
  expect(describeJob(job("failed", "HTTP 401")).text).toContain("连接已失效");
  expect(describeJob(job("failed", "超时")).text).toContain("暂时无法连接");
  // Seven titles are given; five are named and the count is of all seven.
  expect(notUpdatedText({ errors: [..."甲乙丙丁戊己庚"].map((title) => ({ title })) })).toBe(
    "暂未更新：甲、乙、丙、丁、戊等 7 本",
  );
});

test("groups come from the books where the workspace has none, and a removed book is in none", () => {
  const book = (title: string, more: Partial<ReadingBook>) =>
    ({ title, external_id: title, author: "CD", progress: 0, ...more }) as ReadingBook;
  // The spaces around the second group name must not make a second group. The third book keeps its
  // group name but is removed, and the fourth has an empty name, so both end up ungrouped.
  const books = [
    book("AB", { shelf_group: "小说", progress: 40 }),
    book("乙", { shelf_group: " 小说 ", progress: 40, finish_reading: true }),
    book("丙", { shelf_group: "小说", source_removed: true }),
    book("丁", { shelf_group: "", progress: 100 }),
  ];
  const titles = (some: ReadingBook[]) => some.map(({ title }) => title).join("");
  expect(shelfSections({ books }).map((section) => [section.key, titles(section.books)])).toEqual([
    ["all", "AB乙丙丁"],
    ["legacy:小说", "AB乙"],
    ["ungrouped", "丙丁"],
  ]);
  // The match runs across the end of the title and the start of the author: "AB" and "CD" are
  // searched as "abcd".
  expect(titles(shownBooks(books, "bC", "all"))).toBe("AB");
  expect(titles(shownBooks(books, "", "reading"))).toBe("AB");
  // finish_reading makes a book finished at 40 percent, and progress 100 does so without the flag.
  expect(titles(shownBooks(books, "", "finished"))).toBe("乙丁");
});

test("only WeRead's own addresses are opened, and only the catalogue's covers go through the server", () => {
  const page = "https://weread.qq.com/web/reader/1";
  // A host that merely begins with weread.qq.com does not count, so deep_link is taken instead.
  expect(readingReaderUrl({ reader_link: "https://weread.qq.com.evil.example/", deep_link: page })).toBe(
    page,
  );
  expect(readingReaderUrl({ reader_link: "http://weread.qq.com/", deep_link: page })).toBeUndefined();
  // With no usable link the title is searched for, and its "&" is encoded so that it cannot start
  // another parameter.
  expect(readingBrowserLink({ title: "A&B", deep_link: "javascript:alert(1)" })).toBe(
    "https://weread.qq.com/web/search/books?keyword=A%26B",
  );
  expect(readingAppLink({ external_id: "a b", deep_link: "javascript:1" })).toBe(
    "weread://reading?bId=a%20b",
  );
  expect(readingAppLink({ external_id: "1", content_type: "audio", deep_link: page })).toBeUndefined();

  expect(coverImageUrl("https://Covers.OpenLibrary.org/1.jpg")).toMatch(
    /^\/api\/reading\/catalog\/cover\?url=https%3A/,
  );
  // An address that merely ends in the same letters as the catalogue's host comes back unchanged,
  // as do empty and relative ones.
  for (const same of ["", "/api/x", "a.png", "https://notopenlibrary.org/1.jpg"])
    expect(coverImageUrl(same)).toBe(same);
  // The full-width colon stays; the slash, the ASCII colon and the question mark become hyphens.
  expect(exportFileName("是/否：a:b?")).toBe("是-否：a-b-.md");
  expect(["12", "0", "1.5", "abc", null].map(idInQuery)).toEqual([
    12,
    undefined,
    undefined,
    undefined,
    undefined,
  ]);
  expect(["2000", "1999", "2101"].map(yearInQuery)).toEqual([2000, undefined, undefined]);
});

test("statistics are asked for and labelled on WeRead's clock, wherever the browser is", () => {
  vi.stubEnv("TZ", "America/Sao_Paulo");
  const [january, february] = [baseTimeOf("2024-01-01"), baseTimeOf("2024-02-01")];
  // Midnight of 1 January at UTC+08:00 is 16:00 UTC the day before. baseTimeOf counts in seconds,
  // hence the factor.
  expect(january * 1000).toBe(Date.parse("2023-12-31T16:00:00Z"));
  // 3725 seconds are 62 whole minutes. The entry whose value is not a number must give no bar, and
  // the zero one keeps a height of 2.
  const readTimes = { [february]: 0, [january]: 3725, 5: "none" };
  const labels = (...given: Parameters<typeof distributionBars>) =>
    distributionBars(...given).map(({ label }) => label);

  expect(distributionBars({ readTimes }, "monthly")).toMatchObject([
    { label: "1/1", minutes: 62, duration: "1小时2分", height: 100 },
    { label: "2/1", height: 2 },
  ]);
  expect(labels({ readTimes }, "annually")).toEqual(["1月", "2月"]);
  // The mere presence of dailyReadTimes, even empty, turns the yearly labels from months into
  // days.
  expect(labels({ readTimes, dailyReadTimes: {} }, "annually")).toEqual(["1/1", "2/1"]);
  expect(labels({ dailyReadTimes: { [january]: 1 }, readTimes }, "overall")).toEqual(["2024"]);
  // The list starts at six o'clock: index 1 is 7 and index 19 wraps round to 1. The 90 seconds
  // round up to 2 minutes.
  expect(preferredHours([0, 3600, ...Array(17).fill(0), 90])).toBe("7时 60分；1时 2分");
});

test("a review that comes again keeps its place, and a page that stands still is the last", () => {
  // The id sits nested as a number here and flat as a string in the next page, and both must count
  // as the same review. Entries without an id are never merged with each other.
  const shown = { reviews: [{ idx: 1, review: { review: { reviewId: 7 } } }, { idx: 2 }] };
  const page = { synckey: 9, reviews: [{ idx: 3, reviewId: "7" }, {}, { idx: 4 }] };
  expect(mergeOfficialData(shown, page)).toEqual({
    synckey: 9,
    reviews: [{ idx: 3, reviewId: "7" }, { idx: 2 }, {}, { idx: 4 }],
  });
  // The last idx, 4, is the next cursor after 2. Asked from 4 it has not advanced, so there is no
  // further page.
  expect([nextReviewCursor(page, 2), nextReviewCursor(page, 4), nextReviewCursor({}, 0)]).toEqual([
    4,
    null,
    null,
  ]);
});
