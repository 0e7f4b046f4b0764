/*
 * Answers in Feishu's place out of the records that the desk edits. Calls pass `reach`, which
 * refuses during an outage, and those for content pass `enter`, which also asks for a grant of the
 * module; `session` passes neither. Starting the setup or the authorisation leaves a question and
 * gives the desk's address, and `completeAuthorisation` turns a confirmed request into the grant.
 */
import { standInName } from "common/stand-ins";
import type { Backend } from "../../core/backend";
import { notFound, Refusal } from "../../core/http";
import { createOutages, deskAddress, standInFields } from "../../outside";
import { labelsOf, type ModuleId } from "./modules";
import type { FeishuService } from "./service";
import { createStandInRecords, SAMPLE_TEXTS } from "./stand-in-records";

const NAME = standInName("飞书用户");
const EXPIRED = "飞书授权已过期，请重新授权";
const MOST_RECEIVED = 20;

/**
 * Ids leave as text, as the service promises; `changeTask` turns them back into numbers.
 */
const outside = <Fields>({ id, fields }: { id: number; fields: Fields }) => ({ id: `${id}`, fields });

/** Plays Feishu from what a person enters at the desk. Nothing confirms itself. */
export function createFeishuStandIn(backend: Backend): FeishuService {
  const { events, tasks, tenantOf, update } = createStandInRecords(backend);
  const { expectUp } = createOutages(backend);
  const { transaction } = backend.data;

  function reach(user: number) {
    expectUp(user, "feishu", "飞书");
    return tenantOf(user);
  }

  // The user's own selection is not looked at here, so a module that is ticked but was not part of
  // the last authorisation ends in this refusal.
  function enter(user: number, module: ModuleId) {
    if (reach(user).granted?.includes(module)) return;
    throw new Refusal(403, `飞书授权不包含「${labelsOf([module])}」，请更新授权权限后重试`);
  }

  // The newest line goes first, and the cut drops the oldest once there are more than 20.
  const note = (user: number, line: string) =>
    update(user, { received: [line, ...tenantOf(user).received].slice(0, MOST_RECEIVED) });

  return {
    session(user) {
      const { app, granted, isExpired } = tenantOf(user);
      const refusal = app === "refused" ? "飞书应用的创建被拒绝" : undefined;
      return {
        ...standInFields(backend, user, "feishu"),
        appId: app === "confirmed" ? standInName(`cli_demo_${user}`) : undefined,
        isSetupPending: app === "pending",
        problem: isExpired ? EXPIRED : refusal,
        name: granted ? NAME : undefined,
      };
    },
    async startSetup(user) {
      // A confirmed app is left alone, so a repeated call just gives the address. A refused one
      // becomes pending again.
      if (reach(user).app !== "confirmed") update(user, { app: "pending" });
      return deskAddress(backend, user, "feishu");
    },
    async startAuthorisation(user, modules) {
      if (reach(user).app !== "confirmed") throw new Refusal(409, "请先创建飞书 CLI 应用");
      // Replaces an earlier request, whatever was decided on it. `granted` is left as it is, so an
      // authorisation that holds keeps working until the new one is fetched.
      update(user, { request: { modules, decision: "pending" } });
      return deskAddress(backend, user, "feishu");
    },
    async completeAuthorisation(user) {
      const { request } = reach(user);
      if (request?.decision !== "confirmed") throw new Refusal(409, "授权尚未完成，请确认后重试");
      // The new grant replaces the old one and is not merged with it, so a module missing from
      // this request is lost. With the request cleared, a second call is refused.
      update(user, { request: null, granted: request.modules, isExpired: false });
      return NAME;
    },
    async events(user, { from, to, ids }) {
      enter(user, "calendar");
      const known = new Set(ids);
      // An event without an end counts as a moment at its start. Both bounds are inclusive: an
      // event from 14:00 to 15:00 touches a span that begins at 15:00.
      return events
        .list(user)
        .map(outside)
        .filter(
          ({ id, fields: { start_time, end_time } }) =>
            known.has(id) || (new Date(start_time) <= to && new Date(end_time ?? start_time) >= from),
        );
    },
    async createEvent(user, fields) {
      enter(user, "calendar");
      // The record and its line for the desk are written together, so neither is there without the
      // other.
      transaction(() => {
        events.insert(user, { fields });
        note(user, `创建了日程「${fields.title}」`);
      });
    },
    async tasks(user) {
      enter(user, "tasks");
      return tasks.list(user).map(outside);
    },
    async createTask(user, fields) {
      enter(user, "tasks");
      transaction(() => {
        tasks.insert(user, { fields, isLocked: false });
        note(user, `创建了任务「${fields.title}」`);
      });
    },
    async changeTask(user, id, patch) {
      enter(user, "tasks");
      const task = tasks.get(user, Number(id));
      if (!task) throw notFound("飞书中没有这个任务");
      // Given as an answer and not thrown, so that the caller can skip this one task and go on.
      // Nothing has been written or noted by then.
      if (task.isLocked) return "access_denied";
      transaction(() => {
        // Fields missing from the patch stay as they are: one with just `completed` keeps the
        // title. The note uses the updated record, so it names the new title.
        const { fields } = tasks.update(user, task.id, { fields: { ...task.fields, ...patch } });
        note(user, `${patch.completed ? "完成" : "修改"}了任务「${fields.title}」`);
      });
      return "changed";
    },
    async texts(user, module) {
      enter(user, module);
      return SAMPLE_TEXTS[module];
    },
  };
}
