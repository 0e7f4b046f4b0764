import { type AgentRun, type AgentThread, runAfter } from "common/agent";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { removeOwner, startRooms } from "../../core/rooms";
import { createSessions } from "../../core/sessions";
import { startBackend } from "../../testing";
import { EVENT } from "../records";
import { addSampleThreads } from "../samples";
import { answerOf, eventsOf, itemsOf, openThread } from "../testing";
import { dropLive } from "./live";

const NOW = new Date(2026, 4, 4, 10);

let server: ReturnType<typeof startBackend>;
let me: ReturnType<typeof server.enter>;
let thread: Awaited<ReturnType<typeof openThread>>;

beforeEach(async () => {
  server = startBackend(NOW);
  me = server.enter("alice");
  thread = await openThread(server, me);
});
afterEach(() => {
  dropLive(server.backend);
  server.close();
  vi.unstubAllEnvs();
});

const titles = async () => (await me("GET /todos")).body.map(({ title }: { title: string }) => title);

/** As after a kill: nothing is ended in order, and nothing stays in memory. */
async function restart() {
  dropLive(server.backend);
  server.backend.data.close();
  server = startBackend(NOW, server.backend.folder);
  me = Object.assign(server.client(me.token), { token: me.token, userId: me.userId });
  thread = await openThread(server, me, thread.id);
  return startRooms(server.backend);
}

/** Gives the run as it was sent, once its first words are out. */
async function beginSlowAnswer(): Promise<AgentRun> {
  const [run] = (await thread.send("演示慢速回答")).body.runs;
  for await (const { type } of eventsOf(server, me, run.id)) if (type === "item.started") break;
  return run;
}

test("the events of a run, folded into the answer to its request, give the stored run", async () => {
  const sent: AgentThread = (await thread.send("添加待办 买牛奶")).body;
  let [run] = sent.runs as [AgentRun];
  expect(sent.title).toBe("添加待办 买牛奶");
  expect(run).toMatchObject({ status: "queued", eventCursor: 0, items: [{ type: "user_request" }] });

  const order: string[] = [];
  for await (const event of eventsOf(server, me, run.id)) {
    run = runAfter(run, event);
    order.push("item" in event ? `${event.type} ${event.item.type}` : event.type);
  }
  expect(order).toEqual([
    "run.started",
    "item.started action",
    "item.completed action",
    "item.started agent_message",
    "item.completed result",
    "run.completed",
  ]);
  expect(run).toEqual(await thread.last());
  expect((await me("GET /agent-workspace/threads")).body).toEqual([await thread.read()]);
});

test("a stream that is cut goes on after its cursor, and only the newest text stays stored", async () => {
  let run = await beginSlowAnswer();
  for (const cuts of [1, 2, 3]) {
    for await (const event of eventsOf(server, me, run.id, run.eventCursor)) {
      expect(event.sequence).toBeGreaterThan(run.eventCursor ?? 0);
      run = runAfter(run, event);
      if (event.type === "item.updated") break;
    }
    expect(itemsOf(run, "agent_message")[0]?.content.length).toBeGreaterThan(cuts * 6);
  }
  const stopped = (await me(`POST /agent-workspace/runs/${run.id}/cancel`)).body;
  for await (const event of eventsOf(server, me, run.id, run.eventCursor)) run = runAfter(run, event);

  expect(run).toEqual(stopped);
  expect(stopped).toMatchObject({ status: "cancelled", completedAt: NOW.toISOString() });
  expect(server.backend.data.bulky(EVENT).page(me.userId, Number(run.id))).toHaveLength(4);
  expect((await me(`POST /agent-workspace/runs/${run.id}/cancel`)).body).toEqual(stopped);
  expect((await thread.say("演示计划")).status).toBe("completed");
});

test.each([
  ["ask", "添加待办 新的", true],
  ["auto_safe", "添加待办 新的", false],
  ["auto_safe", "删除待办 旧的", true],
  ["full_access", "删除待办 旧的", false],
] as const)("in the mode %s, “%s” asks: %s", async (approvalMode, input, asks) => {
  await me("POST /todos", { title: "旧的" });
  let run = await thread.say(input, { approvalMode });
  if (asks) {
    expect(run.status).toBe("waiting_for_confirmation");
    expect(await titles()).toEqual(["旧的"]);
    expect((await thread.send("演示计划")).status).toBe(409);
    expect((await me(`PUT /agent-workspace/threads/${thread.id}/project`, {})).status).toBe(409);
    run = await thread.decide(run);
  }
  expect(run.status).toBe("completed");
  expect(itemsOf(run, "action").at(-1)?.activity?.approval).toBe(asks ? "manual" : "automatic");
  expect(await titles()).toEqual(input.startsWith("添加") ? ["新的", "旧的"] : []);
});

test("a confirmation outlives the server, and its step runs once", async () => {
  const waiting = await thread.say("添加待办 买牛奶", { approvalMode: "ask" });
  await restart();
  expect(await thread.last()).toEqual(waiting);

  const path = `POST /agent-workspace/confirmations/${itemsOf(waiting, "confirmation")[0]?.confirmationId}`;
  expect((await server.enter("bob")(path, { decision: "confirmed" })).status).toBe(404);
  const [done, again] = await Promise.all([thread.decide(waiting), me(path, { decision: "confirmed" })]);
  expect([done.status, again.status]).toEqual(["completed", 400]);
  expect(await titles()).toEqual(["买牛奶"]);
});

test("an answer that the server died in has failed afterwards, and keeps its words", async () => {
  await beginSlowAnswer();
  await restart();
  const run = await thread.last();
  expect(run.status).toBe("failed");
  expect(run.items.map(({ type }) => type)).toEqual(["user_request", "agent_message", "error"]);
});

test("a step is not made when it is refused, stopped, or its target has changed since the question", async () => {
  const todo = (await me("POST /todos", { title: "旧的" })).body;
  const ask = () => thread.say(`删除待办 #${todo.id}`);

  expect(answerOf(await thread.decide(await ask(), "cancelled"))).toContain("取消");

  const stopped = (await me(`POST /agent-workspace/runs/${(await ask()).id}/cancel`)).body;
  expect(itemsOf(stopped, "confirmation")).toMatchObject([{ decision: "cancelled" }]);

  const waiting = await ask();
  await me(`PUT /todos/${todo.id}`, { title: "改过的" });
  expect(itemsOf(await thread.decide(waiting), "action")).toMatchObject([{ status: "failed" }]);
  expect(await titles()).toEqual(["改过的"]);
});

test("a regenerated answer is a new version, which does not write again", async () => {
  const first = await thread.say("添加待办 买牛奶");
  const second = await thread.retry(first);
  const third = await thread.retry(second);
  expect([second.retryOf, third.retryOf]).toEqual([first.id, second.id]);
  expect((await thread.read()).runs).toEqual([first, second, third]);
  expect(await titles()).toEqual(["买牛奶"]);
});

test("a read-only agent changes nothing, also by a confirmation from before", async () => {
  const waiting = await thread.say("添加待办 早先的", { approvalMode: "ask" });
  vi.stubEnv("AGENT_READ_ONLY", "1");
  await expect(thread.decide(waiting)).rejects.toThrow("只读");
  await thread.decide(waiting, "cancelled");

  const run = await thread.say("添加待办 买牛奶", { approvalMode: "full_access" });
  expect(run.context?.metadata?.readOnly).toBe(true);
  expect(itemsOf(run, "action")).toMatchObject([{ status: "failed" }]);
  expect(await titles()).toEqual([]);
});

test("nobody else reaches a conversation or its runs", async () => {
  const run = await thread.say("你好");
  const bob = server.enter("bob");
  for (const route of [
    `GET /agent-workspace/threads/${thread.id}`,
    `POST /agent-workspace/threads/${thread.id}/runs`,
    `PUT /agent-workspace/threads/${thread.id}/project`,
    `GET /agent-workspace/runs/${run.id}/events`,
    `POST /agent-workspace/runs/${run.id}/cancel`,
    `POST /agent-workspace/runs/${run.id}/retry`,
    `GET /harness/runs/${run.id}`,
  ]) {
    expect((await bob(route, route.startsWith("GET") ? undefined : { input: "你好" })).status, route).toBe(
      404,
    );
  }
  expect((await bob("GET /agent-workspace/threads")).body).toEqual([]);
});

test("removing an account ends its streams, and its runs write no more", async () => {
  const other = await openThread(server, me);
  const run = await beginSlowAnswer();
  const events = eventsOf(server, me, run.id);
  await events.next();
  await other.send("添加待办 太迟了");
  await removeOwner(server.backend, me.userId);
  for await (const { type } of events) expect(type).not.toBe("run.completed");
  await new Promise(setImmediate);
  expect(server.backend.data.collection({ name: "todo", bulky: false }).list(me.userId)).toEqual([]);
});

test("a stream tells nothing more once its sign-in has ended", async () => {
  const elsewhere = { ...me, token: createSessions(server.backend).open(me.userId, false) } as typeof me;
  const run = await beginSlowAnswer();
  const events = eventsOf(server, elsewhere, run.id, (await thread.last()).eventCursor);
  await events.next();
  await server.client(elsewhere.token)("POST /auth/logout");
  await me(`POST /agent-workspace/runs/${run.id}/cancel`);
  for await (const { type } of events) expect(type).not.toBe("run.cancelled");
});

test("conversations are listed by their latest activity", async () => {
  server.passTime(-60_000);
  const [latest, oldest = ""] = addSampleThreads(server.backend, me.userId, { threads: 2, turns: 2 });
  server.passTime(120_000);
  await (await openThread(server, me, oldest)).say("你好");
  const listed: AgentThread[] = (await me("GET /agent-workspace/threads")).body;
  expect(listed.map(({ id, runs }) => [id, runs.length])).toEqual([
    [oldest, 3],
    [thread.id, 0],
    [latest, 2],
  ]);
});

test("a brief list has the latest conversations whole, one too long for it apart, and all that are at work", async () => {
  async function talk(...messages: string[]) {
    server.passTime(60_000);
    const { id, say } = await openThread(server, me);
    for (const message of messages) await say(message, { approvalMode: "ask" });
    return id;
  }
  const long = "长".repeat(50_000);
  const waiting = await talk("添加待办 买牛奶");
  for (let count = 1; count <= 9; count++) await talk(long);
  const vast = await talk(long, long);

  const list = async (query = ""): Promise<AgentThread[]> =>
    (await me(`GET /agent-workspace/threads${query}`)).body;
  const whole = await list();
  const brief = await list("?brief=true");
  expect(whole.map(({ runs }) => runs.length)).toEqual([2, ...Array(10).fill(1), 0]);
  expect(brief.map(({ id }) => id)).toEqual([
    vast,
    ...whole.slice(1, 10).map(({ id }) => id),
    waiting,
    thread.id,
  ]);
  expect(brief.map(({ isBrief }) => (isBrief ? "brief" : "whole")).join(" ")).toMatch(
    /^brief( whole){5,7}( brief){2,4} whole whole$/,
  );
  for (const [place, { isBrief, ...shown }] of brief.entries()) {
    const begunBy = whole[place]?.runs[0]?.items[0]?.id;
    expect(shown).toEqual(isBrief ? { ...whole[place], runs: [], begunBy } : whole[place]);
  }
});
