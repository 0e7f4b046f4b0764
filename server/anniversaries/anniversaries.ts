import type { Anniversary, AnniversaryReminder } from "common/anniversaries";
import { lunarToSolar, nextAnniversaryOccurrence } from "common/lunar";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { notFound, Refusal } from "../core/http";
import { defineKind } from "../core/kinds";

type Fields = Omit<Anniversary, "id" | "revision">;
interface StoredAnniversary extends Stored, Fields {}
const ANNIVERSARY = defineKind<StoredAnniversary>("anniversary");

/** One occurrence that was reported. */
interface StoredReminder extends Stored {
  anniversary_id: number;
  occurrence_date: string;
  dismissed: boolean;
}
const REMINDER = defineKind<StoredReminder>("anniversary_reminder");

const NO_LUNAR_DATE = { lunar_year: null, lunar_month: null, lunar_day: null, lunar_is_leap: 0 } as const;
const EMPTY = {
  ...NO_LUNAR_DATE,
  calendar_type: "solar",
  category: "life",
  repeat_yearly: 1,
  reminder_days: 3,
  pinned: 0,
  note: "",
} as const;

/** Keeps the two calendars of a record in step: the lunar date leads where there is one. */
function settleDate(record: Fields): Fields {
  if (record.calendar_type === "solar") return { ...record, ...NO_LUNAR_DATE };
  try {
    const { lunar_year, lunar_month, lunar_day, lunar_is_leap } = record;
    const date = lunarToSolar(Number(lunar_year), Number(lunar_month), Number(lunar_day), lunar_is_leap);
    return { ...record, date };
  } catch (error) {
    if (!(error instanceof Error)) throw error;
    throw new Refusal(400, error.message);
  }
}

/** None where the calendar ends. */
function nextOccurrence(record: Fields, today: string) {
  try {
    return nextAnniversaryOccurrence(record, today);
  } catch {
    return undefined;
  }
}

export function createAnniversaries({ data }: Backend) {
  const records = data.collection(ANNIVERSARY);
  const reminders = data.collection(REMINDER);

  function find(user: number, id: number) {
    const record = records.get(user, id);
    if (!record) throw notFound("纪念日不存在或已被删除");
    return record;
  }

  /** All that is near and unconfirmed, the nearest first. */
  function due(user: number, today: string): AnniversaryReminder[] {
    const reported = new Map(
      reminders.list(user).map((each) => [`${each.anniversary_id} ${each.occurrence_date}`, each]),
    );
    const found: AnniversaryReminder[] = [];
    for (const record of records.list(user)) {
      const next = nextOccurrence(record, today);
      if (!next || next.days < 0 || next.days > record.reminder_days) continue;
      const before = reported.get(`${record.id} ${next.nextDate}`);
      if (before?.dismissed) continue;
      const reminder =
        before ??
        reminders.insert(user, {
          anniversary_id: record.id,
          occurrence_date: next.nextDate,
          dismissed: false,
        });
      found.push({
        reminder_id: reminder.id,
        id: record.id,
        title: record.title,
        days_remaining: next.days,
        occurrence_date: next.nextDate,
        calendar_type: record.calendar_type,
        lunar_year: record.lunar_year,
        lunar_month: record.lunar_month,
        lunar_day: record.lunar_day,
        lunar_is_leap: record.lunar_is_leap,
        // Once for each occurrence: pages ask every minute.
        notify: !before,
      });
    }
    return found.sort((a, b) => a.days_remaining - b.days_remaining || a.id - b.id);
  }

  return {
    records,
    list: (user: number) => records.list(user),
    find,
    create: (user: number, wanted: Pick<Fields, "title" | "date"> & Partial<Fields>) =>
      records.insert(user, settleDate({ ...EMPTY, ...wanted })),
    change(user: number, id: number, patch: Partial<Fields>) {
      const { id: _id, revision: _revision, ...current } = find(user, id);
      return records.update(user, id, settleDate({ ...current, ...patch }));
    },
    remove: (user: number, id: number) =>
      data.transaction(() => {
        records.remove(user, find(user, id).id);
        for (const reminder of reminders.list(user))
          if (reminder.anniversary_id === id) reminders.remove(user, reminder.id);
      }),
    due: (user: number, today: string) => data.transaction(() => due(user, today)),
    dismiss(user: number, reminderId: number) {
      const reminder = reminders.get(user, reminderId);
      // One that is gone with its anniversary will not be shown again either.
      if (reminder && !reminder.dismissed) reminders.update(user, reminder.id, { dismissed: true });
    },
  };
}
