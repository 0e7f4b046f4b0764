import type { Anniversary, AnniversaryReminder } from "common/anniversaries";
import { isDay } from "common/days";
import { lunarToSolar, nextAnniversaryOccurrence } from "common/lunar";
import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { idParam, notFound, Refusal, readBody, type SignedIn } from "../core/http";

type Fields = Omit<Anniversary, "id">;
type StoredAnniversary = Stored & Fields;

/** One occurrence that was reported. */
interface StoredReminder extends Stored {
  anniversary_id: number;
  occurrence_date: string;
  dismissed: boolean;
}

const flag = z
  .union([z.literal([0, 1]), z.boolean()])
  .transform((value): 0 | 1 => (Number(value) === 1 ? 1 : 0));
const day = z.string().refine(isDay, "日期有误，请重新选择");
const lunarPart = z.int().nullable();

const patchSchema = z
  .object({
    title: z.string().regex(/\S/, "纪念日名称不能为空").max(100, "纪念日名称最多 100 个字"),
    date: day,
    calendar_type: z.enum(["solar", "lunar"]),
    lunar_year: lunarPart,
    lunar_month: lunarPart,
    lunar_day: lunarPart,
    lunar_is_leap: flag,
    category: z.enum(["birthday", "relationship", "life", "other"]),
    repeat_yearly: flag,
    reminder_days: z.literal([-1, 0, 1, 3, 7]),
    pinned: flag,
    note: z.string().max(2000, "备注最多 2000 个字"),
  })
  .partial();
const newAnniversary = patchSchema.required({ title: true, date: true });
const checkSchema = z.object({ today: day });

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
    throw new Refusal(400, (error as Error).message);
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

export function anniversaries({ data }: Backend) {
  const records = data.collection<StoredAnniversary>("anniversary");
  const reminders = data.collection<StoredReminder>("anniversary_reminder");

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

  return new Hono<SignedIn>()
    .get("/anniversaries", (context) => context.json(records.list(context.var.userId)))
    .post("/anniversaries", async (context) => {
      const fields = settleDate({ ...EMPTY, ...(await readBody(context, newAnniversary)) });
      return context.json(records.insert(context.var.userId, fields));
    })
    .put("/anniversaries/:id", async (context) => {
      const user = context.var.userId;
      const patch = await readBody(context, patchSchema);
      const { id, revision: _, ...current } = find(user, idParam(context));
      return context.json(records.update(user, id, settleDate({ ...current, ...patch })));
    })
    .delete("/anniversaries/:id", (context) => {
      const user = context.var.userId;
      const { id } = find(user, idParam(context));
      data.transaction(() => {
        records.remove(user, id);
        for (const reminder of reminders.list(user))
          if (reminder.anniversary_id === id) reminders.remove(user, reminder.id);
      });
      return context.json({});
    })
    .post("/anniversaries/reminders/check", async (context) => {
      const { today } = await readBody(context, checkSchema);
      return context.json(data.transaction(() => due(context.var.userId, today)));
    })
    .post("/anniversaries/reminders/:id/dismiss", (context) => {
      const user = context.var.userId;
      const reminder = reminders.get(user, idParam(context));
      // One that is gone with its anniversary will not be shown again either.
      if (reminder && !reminder.dismissed) reminders.update(user, reminder.id, { dismissed: true });
      return context.json({});
    });
}
