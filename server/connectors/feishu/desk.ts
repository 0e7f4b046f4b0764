import { format } from "date-fns";
import { newEvent } from "../../calendar";
import type { Backend } from "../../core/backend";
import { checkInput, notFound, Refusal } from "../../core/http";
import { DESK_SECTIONS, type DeskBlock, type DeskForm, type DeskSection } from "../../outside";
import { newTodo } from "../../tasks";
import { labelsOf } from "./modules";
import type { EventFields, TaskFields } from "./service";
import { createStandInRecords, type Decision } from "./stand-in-records";

type Action = DeskSection["actions"][string];

/**
 * Gives a datetime-local field its value in the server's local time, to the minute. No instant
 * gives an empty text, which leaves the field blank.
 */
const onClock = (instant?: string | null) => (instant ? format(new Date(instant), "yyyy-MM-dd'T'HH:mm") : "");

/**
 * Adding and changing share one `save_` action; the hidden id that comes back with the form is
 * what tells them apart.
 */
const buttonsFor = (
  what: "event" | "task",
  noun: string,
  id?: number,
): Pick<DeskForm, "hidden" | "buttons"> =>
  id === undefined
    ? { buttons: [{ action: `save_${what}`, label: `添加${noun}` }] }
    : {
        hidden: { id },
        buttons: [
          { action: `save_${what}`, label: "保存" },
          { action: `remove_${what}`, label: "删除" },
        ],
      };

const eventForm = (event?: { id: number; fields: EventFields }): DeskForm => ({
  fields: [
    { name: "title", label: event ? "标题" : "新日程", value: event?.fields.title },
    { name: "start", label: "开始", type: "datetime-local", value: onClock(event?.fields.start_time) },
    { name: "end", label: "结束", type: "datetime-local", value: onClock(event?.fields.end_time) },
  ],
  ...buttonsFor("event", "日程", event?.id),
});

const taskForm = (task?: { id: number; fields: TaskFields; isLocked: boolean }): DeskForm => ({
  fields: [
    { name: "title", label: task ? "标题" : "新任务", value: task?.fields.title },
    { name: "due", label: "截止", type: "date", value: task?.fields.due_date ?? "" },
    { name: "completed", label: "已完成", type: "checkbox", value: task?.fields.completed ? "on" : "" },
    { name: "locked", label: "软件无权修改", type: "checkbox", value: task?.isLocked ? "on" : "" },
  ],
  ...buttonsFor("task", "任务", task?.id),
});

/**
 * `step` completes the action names: "app" gives `confirm_app` and `refuse_app`, and both have to
 * exist under `actions`.
 */
const question = (title: string, line: string, step: string, yes: string): DeskBlock => ({
  title,
  lines: [line],
  forms: [
    {
      buttons: [
        { action: `confirm_${step}`, label: yes, isPrimary: true },
        { action: `refuse_${step}`, label: "拒绝" },
      ],
    },
  ],
});

/**
 * The order of the checks matters. An open request is shown before `granted`, so a user who asks
 * for more modules gets the question even while the earlier authorisation still holds.
 */
function connectionBlock(backend: Backend, user: number): DeskBlock {
  const { app, request, granted, isExpired } = createStandInRecords(backend).tenantOf(user);
  const title = "应用与授权";
  if (app === "pending" || app === "refused") {
    const line =
      app === "pending" ? "软件请求为你创建一个飞书 CLI 应用。" : "已拒绝创建应用；仍可以改为确认。";
    return question(title, line, "app", "确认创建");
  }
  if (!app) return { title, lines: ["还没有请求。请先在连接器页面点击「创建我的飞书 CLI 应用」。"] };
  // Consent given here grants nothing yet. The request stays until our side calls
  // `completeAuthorisation`, which turns it into `granted`.
  if (request?.decision === "confirmed") return { title, lines: ["已同意授权，等待软件确认。"] };
  if (request) {
    const asked = `应用请求访问：${labelsOf(request.modules) || "基本信息"}。`;
    return question(title, request.decision === "refused" ? `已拒绝。${asked}` : asked, "access", "同意授权");
  }
  if (!granted)
    return { title, lines: [isExpired ? "授权已过期，请在连接器页面重新授权。" : "应用已创建，尚未授权。"] };
  return {
    title,
    lines: [`已授权：${labelsOf(granted) || "基本信息"}。`],
    forms: [{ buttons: [{ action: "expire", label: "让授权过期" }] }],
  };
}

const decideApp =
  (decision: Decision, done: string): Action =>
  (backend, user) => {
    const { tenantOf, update, addSamples } = createStandInRecords(backend);
    const { app } = tenantOf(user);
    // No app means that nobody has asked. A refusal may still be turned into a confirmation, but a
    // confirmed app is final, which also keeps the samples from being added twice.
    if (!app || app === "confirmed") throw new Refusal(409, "没有等待确认的创建请求。");
    // The decision and the samples are written together, so a failing insert does not leave a
    // confirmed app without them.
    backend.data.transaction(() => {
      update(user, { app: decision });
      if (decision === "confirmed") addSamples(user);
    });
    return done;
  };

const decideAccess =
  (decision: Decision, done: string): Action =>
  (backend, user) => {
    const { tenantOf, update } = createStandInRecords(backend);
    const { request } = tenantOf(user);
    if (!request) throw new Refusal(409, "没有等待确认的授权请求。");
    // The modules stay as they were asked for and only the decision changes. It can be changed
    // again until our side has fetched it.
    update(user, { request: { ...request, decision } });
    return done;
  };

const saveEvent: Action = (backend, user, { id, title, start, end }) => {
  const { events } = createStandInRecords(backend);
  // An end left blank arrives as an empty text and is checked as null, that is, as no end at all.
  const entered = checkInput(newEvent, { title, start_time: start, end_time: end || null });
  const times = { start_time: entered.start_time, end_time: entered.end_time ?? null };
  // The times are compared as text, which follows the order in time as long as both have the same
  // format. An end equal to the start is accepted.
  if (times.end_time && times.end_time < times.start_time) throw new Refusal(400, "结束时间不能早于开始时间");
  const known = events.get(user, Number(id));
  // An event that was removed while its form stood open is refused, and not added again as a new
  // one.
  if (id && !known) throw notFound("这个日程已被删除。");
  // Later entries win: first the defaults of a new event, then what is known, then what was
  // entered. So `description` and `all_day`, which the form does not show, survive an edit.
  const fields = { description: null, all_day: false, ...known?.fields, title: entered.title, ...times };
  if (known) events.update(user, known.id, { fields });
  else events.insert(user, { fields });
  return `已保存日程「${fields.title}」。`;
};

const saveTask: Action = (backend, user, { id, title, due, completed, locked }) => {
  const { tasks } = createStandInRecords(backend);
  const entered = checkInput(newTodo, { title, due_date: due });
  const known = tasks.get(user, Number(id));
  if (id && !known) throw notFound("这个任务已被删除。");
  // The form has no description, so the known one is carried over. A checkbox without a value
  // counts as unticked: saving without `completed` reopens the task, and saving without `locked`
  // takes the lock off.
  const fields = {
    description: known?.fields.description ?? null,
    title: entered.title,
    due_date: entered.due_date || null,
    completed: Boolean(completed),
  };
  if (known) tasks.update(user, known.id, { fields, isLocked: Boolean(locked) });
  else tasks.insert(user, { fields, isLocked: Boolean(locked) });
  return `已保存任务「${fields.title}」。`;
};

const removeFrom =
  (kind: "events" | "tasks"): Action =>
  (backend, user, { id }) => {
    if (!createStandInRecords(backend)[kind].remove(user, Number(id))) throw notFound("这条记录已被删除。");
    return "已删除。";
  };

export const FEISHU_DESK = DESK_SECTIONS.row({
  service: "feishu",
  label: "飞书",
  blocks(backend, user) {
    const { tenantOf, events, tasks } = createStandInRecords(backend);
    const { app, received } = tenantOf(user);
    // Events and tasks stay hidden until there is an app, since the samples arrive with its
    // confirmation.
    if (app !== "confirmed") return [connectionBlock(backend, user)];
    return [
      connectionBlock(backend, user),
      { title: "日程", forms: [...events.list(user).map(eventForm), eventForm()] },
      { title: "任务", forms: [...tasks.list(user).map(taskForm), taskForm()] },
      { title: "软件推送的内容", lines: received.length > 0 ? received : ["还没有收到任何写入。"] },
    ];
  },
  actions: {
    confirm_app: decideApp("confirmed", "应用已创建，请回到连接器页面继续授权。"),
    refuse_app: decideApp("refused", "已拒绝创建应用。"),
    confirm_access: decideAccess("confirmed", "已同意授权，请回到连接器页面确认。"),
    refuse_access: decideAccess("refused", "已拒绝授权。"),
    // Ends the authorisation but keeps the app, the events and the tasks, so authorising again is
    // enough to go on. `isExpired` lets the session give the reason; `completeAuthorisation`
    // clears it.
    expire(backend, user) {
      const { tenantOf, update } = createStandInRecords(backend);
      if (!tenantOf(user).granted) throw new Refusal(409, "现在没有有效的授权。");
      update(user, { granted: null, isExpired: true });
      return "授权已设为过期。";
    },
    save_event: saveEvent,
    remove_event: removeFrom("events"),
    save_task: saveTask,
    remove_task: removeFrom("tasks"),
  },
});
