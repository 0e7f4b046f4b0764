import type { Anniversary } from "common/anniversaries";
import { expect, test } from "vitest";
import { lunarFields, lunarFieldsOfDate, newDraft } from "./draft";
import { featuredOf, shownCards, withTimings } from "./listing";

const timed = (...records: Partial<Anniversary>[]) =>
  withTimings(
    records.map((fields, index) => ({ ...newDraft("2000-01-13"), id: index + 1, revision: 1, ...fields })),
    "2025-01-10",
  );
const once = (date: string) => ({ date, repeat_yearly: 0 }) as const;

test("cards stand pinned first, then coming, then passed, the nearest first", () => {
  const all = timed(
    once("2024-01-01"),
    once("2025-01-09"),
    { date: "2000-06-01" },
    {},
    { ...once("2020-01-01"), pinned: 1 },
    { category: "birthday", note: "买 Cake" },
  );
  const ids = (...filter: ["all" | "life", string]) =>
    shownCards(all, ...filter).map(({ record }) => record.id);
  expect(ids("all", "")).toEqual([5, 4, 6, 3, 2, 1]);
  expect(ids("all", " cAKE ")).toEqual([6]);
  expect(ids("life", "cake")).toEqual([]);
});

test.each<[string, Partial<Anniversary>[], number | undefined]>([
  ["today before a pinned later day", [{ pinned: 1 }, once("2025-01-10")], 2],
  ["the pinned one of a tie", [{}, { pinned: 1 }], 2],
  ["the older one of a tie", [{ id: 9 }, {}], 2],
  ["no passed day", [once("2025-01-09")], undefined],
])("featured is %s", (_, records, id) => {
  expect(featuredOf(timed(...records))?.record.id).toBe(id);
});

test.each([
  ["a leap month", lunarFields({ year: 2023, month: 2, day: 1, is_leap: 1 }), "2023-03-22", 1, 1],
  [
    "a leap month that the year lacks",
    lunarFields({ year: 2024, month: 2, day: 1, is_leap: 1 }),
    "2024-03-10",
    0,
    1,
  ],
  [
    "the 30th of a short month",
    lunarFields({ year: 2024, month: 12, day: 30, is_leap: 0 }),
    "2025-01-28",
    0,
    29,
  ],
  ["a day before the table", lunarFieldsOfDate("1900-01-05"), "1900-01-31", 0, 1],
])("choosing %s gives a day that exists", (_, fields, date, lunar_is_leap, lunar_day) => {
  expect(fields).toMatchObject({ date, lunar_is_leap, lunar_day });
});

test("a day typed beyond the table becomes one of its last year", () => {
  expect(lunarFieldsOfDate("2999-01-01")).toMatchObject({ lunar_year: 2199, lunar_month: 12 });
});
