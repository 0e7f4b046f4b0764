import type { AgentRun, AgentRunEvent, AgentTask, AgentThread } from "common/agent";
import { expect, test, vi } from "vitest";
import { agentWorkspaceApi } from "@/core/api";
import { createTestWindow } from "@/core/testing-window";
import { createAgentStore } from "./createAgentStore";

const thread = (id: string, runs: AgentThread["runs"] = []) => ({
  id,
  title: id,
  createdAt: "1",
  updatedAt: "1",
  runs,
});

const task = (input: string): AgentTask => ({
  input,
  thinking: { enabled: false, effort: "low" },
  approvalMode: "ask",
  context: {},
});

const page = Object.assign(new EventTarget(), { hidden: false });
vi.stubGlobal("document", page);

test("a cut stream is taken up after its last event, by one follower", async () => {
  vi.stubGlobal("navigator", { onLine: true });
  const asked: number[] = [];
  const store = createAgentStore({
    ...agentWorkspaceApi,
    getThread: async (id) => thread(id, [{ id: "run", threadId: id, status: "queued", items: [] }]),
    async *streamEvents(runId, after) {
      asked.push(after);
      const type = after ? "run.completed" : "run.started";
      yield { type, runId, threadId: "a", sequence: after + 3, createdAt: "2" } as AgentRunEvent;
    },
  });
  await Promise.all([store.selectThread("a"), store.selectThread("a")]);
  await expect.poll(() => store.state.getState().threads[0]?.runs[0]?.status).toBe("completed");
  expect(asked).toEqual([0, 3]);
});

test("a conversation begun during a slow first load survives it", async () => {
  let answer = (_: AgentThread[]) => {};
  const store = createAgentStore({
    ...agentWorkspaceApi,
    listThreads: () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
    getStatus: async () => ({ ready: true, readOnly: false, model: "m", webSearch: { configured: false } }),
    listProjects: async () => [],
    listExtensions: async () => ({ skills: [], connectors: [] }),
    createThread: async () => thread("new"),
  });
  const loaded = store.refresh();
  await store.createThread({});
  answer([thread("old")]);
  await loaded;
  expect(store.state.getState()).toMatchObject({
    activeThreadId: "new",
    threads: [{ id: "new" }, { id: "old" }],
  });
});

test("an old conversation is read once when it opens, and again when it went on elsewhere or could not be read", async () => {
  const done = (id: string) => ({ id, threadId: "a", status: "completed" as const, items: [] });
  let there = thread("a", [done("1")]);
  let answers: (() => void)[] = [];
  const store = createAgentStore({
    ...agentWorkspaceApi,
    listThreads: async () => [{ ...there, runs: [], isBrief: true }],
    getThread: () =>
      new Promise((resolve, reject) => {
        const answer = there;
        answers.push(() => (navigator.onLine ? resolve(answer) : reject(new Error("断网"))));
      }),
    getStatus: async () => ({ ready: true, readOnly: false, model: "m", webSearch: { configured: false } }),
    listProjects: async () => [],
    listExtensions: async () => ({ skills: [], connectors: [] }),
  });
  const held = () =>
    store.state
      .getState()
      .threads[0]?.runs.map(({ id }) => id)
      .join();
  async function answer(onLine: boolean) {
    vi.stubGlobal("navigator", { onLine });
    const [only, ...more] = answers;
    expect([typeof only, more]).toEqual(["function", []]);
    answers = [];
    only?.();
    await vi.waitFor(() => expect(store.state.getState().readingId).toBeUndefined());
  }

  void store.selectThread("a");
  await store.refresh();
  await answer(false);
  expect(store.state.getState().error).toBe("断网");
  await store.refresh();
  expect(store.state.getState().error).toBeUndefined();
  await answer(false);
  // Its user comes back to the page.
  const caughtUp = store.catchUp();
  await answer(true);
  await caughtUp;
  await store.refresh();
  expect([held(), answers]).toEqual(["1", []]);

  there = { ...thread("a", [done("1"), done("2")]), updatedAt: "2" };
  await store.refresh();
  expect(held()).toBe("1");
  await answer(true);
  expect(held()).toBe("1,2");

  // It goes on while an answer is on its way.
  void store.selectThread("a");
  there = { ...thread("a", [done("1"), done("2"), done("3")]), updatedAt: "3" };
  await store.refresh();
  answers.splice(0).map((arrive) => arrive());
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  await answer(true);
  expect(held()).toBe("1,2,3");
});

test("a page out of sight lets go of its stream, and takes it up again when it is seen", async () => {
  vi.stubGlobal("navigator", { onLine: true });
  const held: boolean[] = [];
  const store = createAgentStore({
    ...agentWorkspaceApi,
    getThread: async (id) => thread(id, [{ id: "run", threadId: id, status: "running", items: [] }]),
    async *streamEvents(_run, _after, signal, follows) {
      held.push(follows);
      if (follows) await new Promise((resolve) => signal.addEventListener("abort", resolve));
    },
  });
  await store.selectThread("a");
  for (const hidden of [true, false]) {
    page.hidden = hidden;
    page.dispatchEvent(new Event("visibilitychange"));
    await expect.poll(() => held.at(-1)).toBe(!hidden);
  }
  store.close();
});

type Store = ReturnType<typeof createAgentStore>;
const confirmationIn = ({ items }: AgentRun) =>
  items.find((item) => item.type === "confirmation")?.confirmationId ?? "";

test.each<[string, RegExp, string, (store: Store, run: AgentRun) => Promise<unknown>, object]>([
  [
    "a message",
    /runs/,
    "演示计划",
    (store) => store.submitTask(task("然后呢"), "second"),
    { runs: [{}, {}] },
  ],
  [
    "a new version",
    /retry/,
    "演示计划",
    (store, run) => store.retryRun(run),
    { runs: [{}, { retryOf: "ID" }] },
  ],
  ["a stop", /cancel/, "演示慢速回答", (store) => store.cancelRun(), { runs: [{ status: "cancelled" }] }],
  [
    "a decision",
    /confirmations/,
    "添加待办 买牛奶",
    (store, run) => store.resolveConfirmation(confirmationIn(run), "confirmed"),
    { runs: [{ items: [{}, { decision: "confirmed" }] }] },
  ],
])(
  "when the answer to %s is lost, the conversation shows that it was done",
  async (_what, path, input, act, shown) => {
    const window = createTestWindow();
    vi.stubGlobal("navigator", { onLine: true });
    const store = createAgentStore();
    const active = () => store.state.getState().threads[0] ?? thread("none");
    await store.startTask(task(input), "first");
    const statusLater = () => window.pass(100).then(() => active().runs[0]?.status);
    await expect.poll(statusLater).toMatch(input === "演示慢速回答" ? /running/ : /completed|waiting/);
    const [run] = active().runs as [AgentRun];
    window.loseAnswer(path);
    await act(store, run);
    expect(active()).toMatchObject(JSON.parse(JSON.stringify(shown).replace("ID", run.id)));
    expect(store.state.getState().error).toBeUndefined();
    await store.cancelRun();
    store.close();
    await window.close();
  },
);
