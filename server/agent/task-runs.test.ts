import { afterEach, beforeEach, expect, test } from "vitest";
import { startBackend } from "../testing";
import { eventsOf, openThread } from "./testing";

let server: ReturnType<typeof startBackend>;
let me: ReturnType<typeof server.enter>;
let thread: Awaited<ReturnType<typeof openThread>>;
let todo: { id: number };

beforeEach(async () => {
  // 3 March 2025, as months count from zero. It is the due date expected once the task is moved to
  // today.
  server = startBackend(new Date(2025, 2, 3, 10));
  me = server.enter("alice");
  thread = await openThread(server, me);
  todo = (await me("POST /todos", { title: "写方案" })).body;
});
afterEach(() => server.close());

const runs = async (id = todo.id) => (await me(`GET /harness/runs?target_todo_id=${id}`)).body;
const approvals = async () => (await me("GET /harness/approvals?status=pending")).body;

test.each([
  ["approved", "请推进待办 #ID「写方案」。", { due_date: "2025-03-03" }, "delivered", "agent_updated"],
  ["approved", "完成待办 写方案", { completed: true }, "completed", "agent_completed"],
  ["rejected", "完成待办 写方案", { completed: false }, "not_delivered", "created"],
])(
  "%s “%s”: the task, the run and the log say the same",
  async (decision, input, expected, state, action) => {
    // Only the first phrase contains ID, and the others pass through unchanged. With `ask`, `say`
    // returns as soon as the run waits for a confirmation.
    const { id, eventCursor } = await thread.say(input.replace("ID", `${todo.id}`), { approvalMode: "ask" });
    // The panel shows a waiting run as running, with one approval pending.
    expect(await runs()).toMatchObject([{ id, status: "running", pending_approval_count: 1 }]);
    const [approval] = await approvals();
    expect(approval).toMatchObject({ run_id: id, preview: { fields: [expect.anything()] } });
    expect((await me(`POST /harness/approvals/${approval.id}`, { decision })).status).toBe(200);
    // Approval and confirmation are one and the same, so a second decision by the other route is
    // refused.
    expect(
      (await me(`POST /agent-workspace/confirmations/${approval.id}`, { decision: "confirmed" })).status,
    ).toBe(400);
    // The empty loop reads the stream to its end, which waits until the run has finished.
    for await (const _event of eventsOf(server, me, id, eventCursor));

    expect(await runs()).toMatchObject([
      { status: "completed", delivery: { state }, pending_approval_count: 0 },
    ]);
    expect(await approvals()).toEqual([]);
    expect((await me(`GET /harness/runs/${id}`)).body.thread_id).toBe(thread.id);
    expect((await me(`GET /todos/${todo.id}`)).body).toMatchObject(expected);
    const [latest] = (await me(`GET /todos/${todo.id}/activity`)).body;
    // After a rejection the newest entry is still that of the creation, which names no run.
    expect(latest).toMatchObject({ action, details: action === "created" ? null : { run_id: id } });
  },
);

test("a task shows the runs that name or change it, not those that only read it", async () => {
  // The open step below keeps the task from counting as wholly completed once the agent has ticked
  // it off.
  await me("POST /todos", { title: "列提纲", parent_id: todo.id });
  await thread.say("查找 方案");
  await thread.say(`待办 #${todo.id} 怎么样了`);
  await thread.say("完成待办 写方案");
  // Newest first: the run that completed the task, then the one that only named it. The search is
  // absent, though it found the task.
  expect(await runs()).toMatchObject([
    { delivery: { state: "target_descendants_open" } },
    { delivery: { state: "not_delivered" } },
  ]);
  // Delivery follows the task as it is now, so reopening it changes what the older run shows.
  await me(`PUT /todos/${todo.id}`, { completed: false });
  expect((await runs())[1].delivery.state).toBe("target_open");

  const { id } = await thread.say("添加待办 买牛奶");
  const [made] = (await me("GET /todos?tag=Agent")).body;
  // A task that was made but is not yet done counts as delivered.
  expect(await runs(made.id)).toMatchObject([{ id, delivery: { state: "delivered" } }]);
  expect((await me(`GET /todos/${made.id}/activity`)).body).toMatchObject([{ action: "agent_created" }]);
});
