import type {
  FeishuAutomation,
  FeishuCalendarAutomation,
  FeishuSyncStatus,
  FeishuTaskAutomation,
} from "common/connectors";
import type { Backend } from "../../core/backend";
import type { Stored } from "../../core/data";
import { Refusal } from "../../core/http";
import { createJobs, perBackend } from "../../core/jobs";
import { defineKind, type Kind } from "../../core/kinds";
import { onePerOwner } from "../../core/onePerOwner";
import { syncCalendar } from "./calendar-sync";
import { createConnection } from "./connection";
import type { ModuleId } from "./modules";
import { syncTasks } from "./task-sync";

interface StoredAutomation<Automation> extends Stored {
  /** What differs from the defaults. */
  shown: Partial<Automation>;
  /** When the last synchronisation ended, well or not: the timer counts from there. */
  tried_at: number;
}

interface Definition<Automation extends FeishuAutomation> {
  module: ModuleId;
  kind: Kind<StoredAutomation<Automation>>;
  defaults: Automation;
  sync(backend: Backend, user: number, settings: Automation, signal: AbortSignal): Promise<FeishuSyncStatus>;
}

export const CALENDAR: Definition<FeishuCalendarAutomation> = {
  module: "calendar",
  kind: defineKind("feishu_calendar_automation"),
  defaults: { enabled: false, interval_minutes: 30, past_days: 7, future_days: 30, status: {} },
  sync: syncCalendar,
};

export const TASKS: Definition<FeishuTaskAutomation> = {
  module: "tasks",
  kind: defineKind("feishu_task_automation"),
  defaults: { enabled: false, interval_minutes: 1, include_completed: true, status: {} },
  sync: syncTasks,
};

/** One at a time for a user and a module: a second one would merge against an outdated answer. */
export const syncJobs = perBackend(() => createJobs<string>());

export function createAutomation<Automation extends FeishuAutomation>(
  backend: Backend,
  { module, kind, defaults, sync }: Definition<Automation>,
) {
  const { data, clock } = backend;
  const records = data.collection(kind);
  const stored = onePerOwner(records, { shown: {}, tried_at: 0 });
  const connection = createConnection(backend);
  const jobs = syncJobs(backend);

  const read = (user: number): Automation => ({ ...defaults, ...stored.read(user).shown });

  function write(user: number, patch: Partial<FeishuAutomation>, tried_at = stored.read(user).tried_at) {
    stored.change(user, { shown: { ...stored.read(user).shown, ...patch } as Partial<Automation>, tried_at });
  }

  async function run(user: number, signal: AbortSignal) {
    let status: FeishuSyncStatus;
    try {
      status = {
        ...(await sync(backend, user, read(user), signal)),
        last_sync_at: clock.now().toISOString(),
      };
    } catch (error) {
      signal.throwIfAborted();
      if (!(error instanceof Refusal)) console.error(error);
      const last_error = error instanceof Refusal ? error.message : "同步时出现异常，请稍后重试";
      status = { last_sync_at: read(user).status.last_sync_at, last_error };
    }
    write(user, { status }, clock.now().getTime());
  }

  function start(user: number) {
    const key = `${module} ${user}`;
    jobs.start(key, user, (signal) => run(user, signal));
    return jobs.ended(key);
  }

  return {
    read,
    save: (user: number, settings: Partial<Omit<Automation, "status">>): Automation =>
      data.transaction(() => {
        if (settings.enabled && !read(user).enabled) {
          connection.saveModules(user, [...connection.modulesOf(user), module]);
        }
        write(user, settings);
        return read(user);
      }),
    async syncNow(user: number): Promise<FeishuSyncStatus> {
      await start(user);
      const { status } = read(user);
      if (status.last_error) throw new Refusal(502, status.last_error);
      return status;
    },
    /** Begins the synchronisations whose time has come. */
    startDue() {
      for (const user of records.owners()) {
        const { enabled, interval_minutes } = read(user);
        const dueAt = stored.read(user).tried_at + interval_minutes * 60_000;
        if (enabled && dueAt <= clock.now().getTime() && connection.status(user).authorized) start(user);
      }
    },
  };
}

const LOOK_EVERY_MS = 5000;

/** The timer of both automations. It goes by what is stored, so a restart loses nothing. */
export function startAutomations(backend: Backend) {
  const automations = [createAutomation(backend, CALENDAR), createAutomation(backend, TASKS)];
  const timer = setInterval(() => {
    for (const { startDue } of automations) startDue();
  }, LOOK_EVERY_MS).unref();
  return () => {
    clearInterval(timer);
    return syncJobs(backend).stop();
  };
}
