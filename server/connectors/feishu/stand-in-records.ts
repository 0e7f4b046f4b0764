import { toLocalDateText } from "common/days";
import { standInTitle } from "common/stand-ins";
import { addDays, addHours, startOfDay } from "date-fns";
import type { Backend } from "../../core/backend";
import type { Stored } from "../../core/data";
import { defineKind } from "../../core/kinds";
import { onePerOwner } from "../../core/onePerOwner";
import type { EventFields, TaskFields } from "./service";

export type Decision = "pending" | "confirmed" | "refused";

interface Tenant extends Stored {
  /**
   * Null until the user first asks for an app.
   */
  app: Decision | null;
  /** The authorisation that was asked for and not yet fetched. */
  request: { modules: string[]; decision: Decision } | null;
  /**
   * The modules that the authorisation covers, or null when none holds. An empty list is still an
   * authorisation.
   */
  granted: string[] | null;
  /**
   * Tells an authorisation that has run out from one never given, since `granted` is null in both
   * cases.
   */
  isExpired: boolean;
  /** What our side has written, newest first. */
  received: string[];
}
const TENANT = defineKind<Tenant>("stand_in_feishu");
const EVENT = defineKind<Stored & { fields: EventFields }>("stand_in_feishu_event");
const TASK = defineKind<Stored & { fields: TaskFields; isLocked: boolean }>("stand_in_feishu_task");

const UNTOUCHED = { app: null, request: null, granted: null, isExpired: false, received: [] };

export const SAMPLE_TEXTS = {
  documents: [{ title: standInTitle("项目说明"), text: "这是模拟服务提供的示例文档，不是真实的飞书内容。" }],
  minutes: [{ title: standInTitle("周会纪要"), text: "这是模拟服务提供的示例纪要，不是真实的飞书内容。" }],
};

/** What the played Feishu keeps for each user. Only the stand-in and its desk read it. */
export function createStandInRecords({ data, clock }: Backend) {
  const tenants = onePerOwner(data.collection(TENANT), UNTOUCHED);
  const events = data.collection(EVENT);
  const tasks = data.collection(TASK);

  return {
    events,
    tasks,
    tenantOf: tenants.read,
    update: tenants.change,
    /** So that a first synchronisation has something to show. */
    addSamples(user: number) {
      // Counted from the backend's clock: at 9:00 on 10 March the event runs from 10:00 to 11:00
      // on 11 March.
      const tomorrow = startOfDay(addDays(clock.now(), 1));
      const description = "模拟服务提供的示例，可以在模拟服务台修改。";
      const [start_time, end_time] = [
        addHours(tomorrow, 10).toISOString(),
        addHours(tomorrow, 11).toISOString(),
      ];
      events.insert(user, {
        fields: { title: standInTitle("项目周会"), description, start_time, end_time, all_day: false },
      });
      // Taken as a local date, because the UTC text can name the day before: midnight on 11 March
      // at UTC+8 is still 10 March, 16:00, in UTC.
      const due_date = toLocalDateText(tomorrow);
      tasks.insert(user, {
        fields: { title: standInTitle("整理周会结论"), description, due_date, completed: false },
        isLocked: false,
      });
    },
  };
}
