import type { Todo } from "common/tasks";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { answerOf, itemsOf, openThread } from "../../agent/testing";
import { AGENT_TOOLS } from "../../agent-tools";
import { deskOf } from "../../outside/testing";
import { startBackend } from "../../testing";
import { startAutomations, syncJobs } from "./automations";
import { createStandInRecords } from "./stand-in-records";

let server: ReturnType<typeof startBackend>;
let me: ReturnType<typeof server.enter>;
let desk: ReturnType<typeof deskOf>;
beforeEach(() => {
  // Months count from 0, so this is 10 March 2025 at 9:00 local time, and the samples fall on 11
  // March.
  server = startBackend(new Date(2025, 2, 10, 9));
  me = server.enter("me");
  desk = deskOf(server, me.userId, "feishu");
});
afterEach(() => {
  // Restored here and not in the test that fakes them, so that the timers are real again even when
  // that test fails halfway.
  vi.useRealTimers();
  server.close();
});

/**
 * The desk has a request to answer only after the start, and completing is refused until it has
 * confirmed. The grant covers the modules that are ticked at the time of the call.
 */
async function authorise() {
  await me("POST /feishu/cli/auth/start");
  await desk("confirm_access");
  return me("POST /feishu/cli/auth/complete");
}

/**
 * Confirming the app also adds one sample event and one sample task, which the counts below
 * include.
 */
async function connect() {
  await me("POST /feishu/cli/setup/start");
  await desk("confirm_app");
  await authorise();
}

const status = async () => (await me("GET /feishu/cli/status")).body;
const sync = async (what: string) => (await me(`POST /feishu/automation/${what}/sync`)).body;
const there = (kind: "events" | "tasks") => createStandInRecords(server.backend)[kind].list(me.userId);
const events = async () => (await me("GET /calendar-events")).body;
const tasks = async (): Promise<Todo[]> => (await me("GET /todos")).body;

test("each step of connecting waits for the desk, and an expired authorisation is no sign-out", async () => {
  // Without an app there is nothing to authorise yet.
  expect((await me("POST /feishu/cli/auth/start")).status).toBe(409);
  await me("POST /feishu/cli/setup/start");
  expect(await status()).toMatchObject({ configured: false, setup_pending: true, stand_in: true });
  await desk("refuse_app");
  expect(await status()).toMatchObject({
    configured: false,
    setup_pending: false,
    setup_error: "飞书应用的创建被拒绝",
  });
  // The desk can still confirm an app that it has refused, without a new request from our side.
  await desk("confirm_app");
  await me("POST /feishu/cli/auth/start");
  // The first round leaves the request pending and the second refuses it. Both have to give the
  // same answer.
  for (const step of [() => {}, () => desk("refuse_access")]) {
    await step();
    const early = await me("POST /feishu/cli/auth/complete");
    expect([early.status, early.body.error]).toEqual([409, "授权尚未完成，请确认后重试"]);
  }
  expect((await authorise()).body.name).toBe("飞书用户（模拟）");
  expect(await status()).toMatchObject({ configured: true, authorized: true, setup_error: null });
  expect((await server.enter("other")("GET /feishu/cli/status")).body.configured).toBe(false);

  await desk("expire");
  const refused = await me("POST /feishu/automation/tasks/sync");
  // The status is 502 and not 401, so that the end of the authorisation at Feishu is not taken for
  // the end of the user's session here.
  expect([refused.status, refused.body.error]).toEqual([502, "飞书授权已过期，请重新授权"]);
  expect(await status()).toMatchObject({ authorized: false, setup_error: refused.body.error });
});

describe("once connected", () => {
  beforeEach(connect);

  test("events come once, follow what changed there, and keep what was done here", async () => {
    await desk("save_event", { title: "评审", start: "2025-03-12T14:00" });
    await desk("save_event", { title: "太远", start: "2025-06-01T14:00" });
    // Two synchronisations at once must not both create the same events. The two created are the
    // sample and the one on 12 March; the one on 1 June lies beyond the range.
    const answers = await Promise.all([sync("calendar"), sync("calendar")]);
    expect(answers[0]).toMatchObject({ created: 2, updated: 0 });
    const [weekly, review, ...others] = await events();
    expect([review.title, review.external_source, others]).toEqual(["评审", "feishu", []]);

    // One event is renamed here and the other deleted here. The next synchronisation finds nothing
    // new there, and must undo neither.
    await me(`PUT /calendar-events/${review.id}`, { title: "我的评审" });
    await me(`DELETE /calendar-events/${weekly.id}`);
    expect(await sync("calendar")).toMatchObject({ created: 0, updated: 0 });
    const [weeklyId, reviewId] = there("events").map(({ id }) => `${id}`) as [string, string];
    await desk("save_event", { id: weeklyId, title: "改名的周会", start: "2025-03-11T10:00" });
    // The new date is far outside the range, yet the move has to arrive, because the event is
    // already tied to one of ours. The service returns the events named in `ids` besides those in
    // the span.
    await desk("save_event", { id: reviewId, title: "评审", start: "2025-08-01T14:00" });
    // Only the moved event counts. The weekly one was renamed there but deleted here, so it stays
    // away, and the moved one keeps the title that the user gave it.
    expect(await sync("calendar")).toMatchObject({ created: 0, updated: 1 });
    expect(await events()).toMatchObject([
      { title: "我的评审", start_time: new Date(2025, 7, 1, 14).toISOString() },
    ]);
  });

  test("an event that is deleted there goes, unless the user has written in it", async () => {
    await desk("save_event", { title: "评审", start: "2025-03-12T14:00" });
    await sync("calendar");
    // The sample on 11 March comes first, so index 1 is the event on 12 March.
    await me(`PUT /calendar-events/${(await events())[1].id}`, { description: "我的记录" });
    for (const { id } of there("events")) await desk("remove_event", { id: `${id}` });
    await sync("calendar");
    expect(await events()).toMatchObject([{ title: "评审", description: "我的记录" }]);
  });

  test("tasks merge both ways; the user's edit holds, also one that Feishu will not take", async () => {
    await sync("tasks");
    const [task] = await tasks();
    const id = `${there("tasks")[0]?.id}`;
    expect(task).toMatchObject({ tags: "飞书", due_date: "2025-03-11" });

    // The title is now changed on both sides and the due date only there, so the merge has to
    // decide field by field.
    await me(`PUT /todos/${task?.id}`, { title: "这边的标题", tags: "飞书,工作", local_description: "备注" });
    await desk("save_task", { id, title: "那边的标题", due: "2025-03-20" });
    // One task counts twice: it takes the due date from there and pushes its title, since the
    // user's edit wins where both sides changed.
    expect(await sync("tasks")).toMatchObject({ created: 0, updated: 1, pushed: 1 });
    const merged = { title: "这边的标题", due_date: "2025-03-20" };
    expect(await tasks()).toMatchObject([{ ...merged, tags: "飞书,工作", local_description: "备注" }]);
    expect(there("tasks")).toMatchObject([{ fields: merged }]);
    // Both sides agree after the merge, so a further round has nothing to move in either
    // direction.
    expect(await sync("tasks")).toMatchObject({ created: 0, updated: 0, pushed: 0 });

    await desk("save_task", { id, title: merged.title, due: merged.due_date, locked: "on" });
    await me(`PUT /todos/${task?.id}`, { completed: true });
    // Two rounds show that a denied edit is neither dropped nor overwritten by the value there. It
    // stays waiting and is tried again.
    for (const _round of [1, 2]) {
      expect(await sync("tasks")).toMatchObject({ updated: 0, pushed: 0, skipped_access_denied: 1 });
    }
    // Saving without `locked` takes the lock off, and the edit that was waiting goes through.
    await desk("save_task", { id, title: merged.title, due: merged.due_date });
    await sync("tasks");
    expect(there("tasks")).toMatchObject([{ fields: { completed: true } }]);
  });

  test("a task deleted here stays away, one deleted there goes to the trash, and history comes when asked for", async () => {
    await me("PUT /feishu/automation/tasks", { include_completed: false });
    await desk("save_task", { title: "那边删除" });
    await desk("save_task", { title: "做完了", completed: "on" });
    // These are the sample and the task to be deleted; the completed one is left out for now.
    expect((await sync("tasks")).created).toBe(2);
    const sample = (await tasks()).find(({ title }) => title.startsWith("【模拟】"));
    await me(`DELETE /todos/${sample?.id}`);
    // The sample was inserted first, so index 1 is the task that was added first at the desk.
    await desk("remove_task", { id: `${there("tasks")[1]?.id}` });
    await me("PUT /feishu/automation/tasks", { include_completed: true });
    await sync("tasks");
    // The completed task arrives once history is asked for, while the sample that was deleted here
    // does not return. The trash holds that sample and the task that was deleted there.
    expect(await tasks()).toMatchObject([{ title: "做完了", completed: true }]);
    expect((await me("GET /todos/trash")).body).toHaveLength(2);
  });

  test("the timer runs what is switched on at its interval, and a failure is kept until the next success", async () => {
    // Only the interval functions are faked, so other timers and promises run as usual. The
    // backend's own clock is moved by `passTime`.
    vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
    const stop = startAutomations(server.backend);
    // Moves the clock, fires the next tick and waits until the jobs have finished, so that the
    // status it reads is settled.
    async function statusAfter(minutes: number) {
      server.passTime(minutes * 60_000);
      vi.advanceTimersToNextTimer();
      await syncJobs(server.backend).idle();
      return (await me("GET /feishu/automation/calendar")).body.status;
    }
    await me("PUT /feishu/cli/modules", { enabled: [] });
    expect((await sync("tasks")).error).toContain("勾选「任务」");
    await me("PUT /feishu/automation/calendar", { enabled: true, interval_minutes: 15 });
    // Switching the automation on has ticked its module as well, although the selection was
    // emptied just before.
    expect((await me("GET /feishu/cli/modules")).body.enabled).toEqual(["calendar"]);
    const first = await statusAfter(0);
    expect(first.created).toBe(1);

    await desk("fail");
    // After 14 of the 15 minutes nothing is due, so the outage goes unnoticed and the status is
    // unchanged. One more minute brings the run that fails.
    expect(await statusAfter(14)).toEqual(first);
    expect(await statusAfter(1)).toEqual({
      last_sync_at: first.last_sync_at,
      last_error: "飞书暂时无法访问，请稍后重试",
    });
    await desk("recover");
    expect((await statusAfter(15)).last_error).toBeUndefined();
    // Once switched off, an hour passes without a run: the event added next is not fetched, and
    // the sample remains the only one.
    await me("PUT /feishu/automation/calendar", { enabled: false });
    await desk("save_event", { title: "评审", start: "2025-03-12T14:00" });
    await statusAfter(60);
    expect(await events()).toHaveLength(1);
    await stop();
  });

  test("what the agent reads there is marked as foreign, and documents need their own authorisation", async () => {
    // Runs a tool's outside call directly, with no thread and no confirmation. A tool that
    // prepares something else gives undefined.
    async function call(name: string, input: object) {
      const tool = AGENT_TOOLS.rows(server.backend).find((each) => each.name === name);
      const prepared = tool?.prepare(
        { backend: server.backend, user: me.userId, run: "1", requests: [] },
        tool.input.parse(input),
      );
      return prepared && "runOutside" in prepared
        ? prepared.runOutside(new AbortController().signal)
        : undefined;
    }
    await call("feishu_create_event", { title: "评审", start_time: "2025-03-12T14:00" });
    await me("PUT /feishu/cli/modules", { enabled: ["calendar", "tasks", "documents"] });
    // Ticking documents is not enough, because the grant still covers calendar and tasks alone.
    // After `authorise` the same tool answers.
    await expect(call("feishu_search_documents", {})).rejects.toThrow("请更新授权权限");
    await authorise();
    // The first pattern allows no line break, so the answer has to be a single line: the sample on
    // 11 March must be left out.
    for (const [name, input, text] of [
      ["feishu_list_events", { from: "2025-03-12", to: "2025-03-12" }, /^[^\n]*评审.*2025-03-12 14:00.*$/],
      ["feishu_list_tasks", {}, /整理周会结论/],
      ["feishu_search_documents", { query: "项目" }, /项目说明/],
    ] as const) {
      expect(await call(name, input)).toMatchObject({ isForeign: true, text: expect.stringMatching(text) });
    }
  });

  const grant = (...scopes: string[]) =>
    me("PUT /harness/extensions/connector.feishu", { enabled: true, scopes });

  // Stops at the question and returns the function that confirms it, so that a test can change the
  // circumstances in between.
  async function askForTask() {
    await grant("task.write");
    const thread = await openThread(server, me);
    const run = await thread.say("在飞书创建任务 周报", {
      context: { metadata: { connectorIds: ["connector.feishu"] } },
    });
    expect(itemsOf(run, "confirmation")).toMatchObject([
      { title: "在飞书（模拟）创建任务：周报", risk: "external" },
    ]);
    return () => thread.decide(run);
  }

  test("the agent creates a task there once the user has confirmed it", async () => {
    const confirm = await askForTask();
    // Just the sample is there: asking has created nothing.
    expect(there("tasks")).toHaveLength(1);
    expect(answerOf(await confirm())).toContain("已在飞书（模拟）创建任务「周报」");
    expect(there("tasks")[1]?.fields.title).toBe("周报");
  });

  // Each case takes something away between the question and the answer, so what was allowed when
  // asking must be checked again when acting.
  test.each([
    ["the scope is taken away", () => grant("task.read")],
    ["the module is unticked", () => me("PUT /feishu/cli/modules", { enabled: ["calendar"] })],
    ["the authorisation expires", () => desk("expire")],
    ["the service fails", () => desk("fail")],
    [
      "the authorisation does not cover the module",
      async () => {
        await me("PUT /feishu/cli/modules", { enabled: [] });
        await authorise();
        await me("PUT /feishu/cli/modules", { enabled: ["tasks"] });
      },
    ],
  ])("the agent creates nothing when %s", async (_what, withdraw) => {
    const confirm = await askForTask();
    await withdraw();
    expect(answerOf(await confirm())).toContain("没有完成");
    expect(there("tasks")).toHaveLength(1);
  });
});
