import type { AgentRunEvent, AgentThread } from "common/agent";
import { expect, test, vi } from "vitest";
import { agentWorkspaceApi } from "../agentWorkspaceApi";
import { createAgentStore } from "./createAgentStore";

const thread = (id: string, runs: AgentThread["runs"] = []) => ({
  id,
  title: id,
  createdAt: "1",
  updatedAt: "1",
  runs,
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
  await vi.waitFor(() => expect(store.state.getState().threads[0]?.runs[0]?.status).toBe("completed"), 9000);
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
    await vi.waitFor(() => expect(held.at(-1)).toBe(!hidden), 9000);
  }
  store.close();
});
