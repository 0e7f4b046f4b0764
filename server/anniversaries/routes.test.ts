import type { AnniversaryReminder } from "common/anniversaries";
import { afterEach, beforeEach, expect, test } from "vitest";
import { startBackend } from "../testing";

let server: ReturnType<typeof startBackend>;
let me: ReturnType<typeof server.enter>;

beforeEach(() => {
  server = startBackend();
  me = server.enter("alice");
});
afterEach(() => server.close());

const add = async (title: string, fields: object) =>
  (await me("POST /anniversaries", { title, date: "2000-03-22", ...fields })).body;
const due = async (today: string): Promise<AnniversaryReminder[]> =>
  (await me("POST /anniversaries/reminders/check", { today })).body;
const titles = async (today: string) =>
  (await due(today)).map(({ title, days_remaining }) => `${title} ${days_remaining}`);

const LEAP_MONTH = {
  calendar_type: "lunar",
  lunar_year: 2023,
  lunar_month: 2,
  lunar_day: 1,
  lunar_is_leap: 1,
};

test("reminds of what is near on either calendar, the nearest first", async () => {
  await add("领证", { date: "2015-03-12", reminder_days: 7 });
  await add("妈妈的生日", { ...LEAP_MONTH, reminder_days: 3 });
  await add("只看当天", { date: "2015-03-09", reminder_days: 0 });
  await add("不提醒", { date: "2015-03-08", reminder_days: -1 });
  await add("只有一次", { date: "2024-03-07", repeat_yearly: 0 });
  // The leap month of 2023 falls into the ordinary second month of 2024.
  expect(await titles("2024-03-08")).toEqual(["妈妈的生日 2", "领证 4"]);
  expect(await titles("2024-03-09")).toEqual(["只看当天 0", "妈妈的生日 1", "领证 3"]);
  expect((await due("2024-03-10"))[0]).toMatchObject({
    title: "妈妈的生日",
    occurrence_date: "2024-03-10",
    calendar_type: "lunar",
    lunar_month: 2,
  });
  const stranger = server.enter("bob");
  expect((await stranger("POST /anniversaries/reminders/check", { today: "2024-03-08" })).body).toEqual([]);
});

test("a confirmed occurrence stays away until the next year; notifications come once", async () => {
  const { id } = await add("领证", { date: "2015-03-12" });
  const [first] = await due("2024-03-10");
  expect(first?.notify).toBe(true);
  expect((await due("2024-03-11"))[0]).toEqual({ ...first, days_remaining: 1, notify: false });

  for (const _ of [1, 2]) {
    const answer = await me(`POST /anniversaries/reminders/${first?.reminder_id}/dismiss`);
    expect(answer.status).toBe(200);
  }
  expect(await due("2024-03-12")).toEqual([]);
  expect((await due("2025-03-12"))[0]).toMatchObject({ id, notify: true });

  await me(`PUT /anniversaries/${id}`, { date: "2015-03-13" });
  expect(await titles("2024-03-12")).toEqual(["领证 1"]);
  await me(`DELETE /anniversaries/${id}`);
  expect(await due("2024-03-12")).toEqual([]);
});

test("a record keeps its two calendars in step and refuses days that do not exist", async () => {
  const record = await add("生日", { ...LEAP_MONTH, date: "1999-01-01", revision: 9, id: 5 });
  expect(record).toMatchObject({ date: "2023-03-22", category: "life", reminder_days: 3, pinned: 0 });
  expect((await me(`PUT /anniversaries/${record.id}`, { pinned: 1 })).body).toMatchObject({
    pinned: 1,
    lunar_is_leap: 1,
  });
  const solar = { ...record, calendar_type: "solar", date: "2023-05-01" };
  expect((await me(`PUT /anniversaries/${record.id}`, solar)).body).toMatchObject({
    date: "2023-05-01",
    lunar_year: null,
    lunar_is_leap: 0,
  });
  for (const [fields, error] of [
    [{ date: "2023-02-29" }, "日期有误，请重新选择"],
    [{ title: " " }, "纪念日名称不能为空"],
    [{ ...LEAP_MONTH, lunar_year: 2024 }, "所选农历日期不存在，请检查闰月与日期"],
  ] as const)
    expect(await me("POST /anniversaries", { title: "生日", date: "2023-01-01", ...fields })).toMatchObject({
      status: 400,
      body: { error },
    });
  expect((await me("GET /anniversaries")).body).toHaveLength(1);
});
