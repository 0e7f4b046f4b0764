import { type AgentRun, type AgentRunEvent, type AgentThread, runAfter } from "common/agent";
import { isSameJson } from "@/core/keep-known";

/** Copies only the thread and the run that the event touches. */
export function applyRunEvent<State extends { threads: AgentThread[] }>(
  state: State,
  event: AgentRunEvent,
): State {
  const thread = state.threads.find(({ id }) => id === event.threadId);
  if (!thread?.runs.some(({ id }) => id === event.runId)) return state;
  const runs = thread.runs.map((run) => (run.id === event.runId ? runAfter(run, event) : run));
  const changed = { ...thread, runs, updatedAt: event.createdAt };
  return { ...state, threads: state.threads.map((other) => (other === thread ? changed : other)) };
}

/**
 * An answer of the server may be older than what a stream has brought since, or brief: held runs then stay until the
 * rest has come. Runs that it does not change stay the same objects, so that nothing is drawn again.
 */
export function mergeThreadSnapshot(local: AgentThread | undefined, server: AgentThread): AgentThread {
  if (!local) return server;
  const held = new Map(local.runs.map((run) => [run.id, run]));
  const runs = server.runs.map((run) => {
    const own = held.get(run.id);
    held.delete(run.id);
    return own && ((own.eventCursor ?? 0) > (run.eventCursor ?? 0) || isSameJson(own, run)) ? own : run;
  });
  const updatedAt = [local.updatedAt, server.updatedAt].sort()[1] ?? server.updatedAt;
  const isBrief = ![local, server].some((copy) => !copy.isBrief && copy.updatedAt === updatedAt);
  return { ...server, updatedAt, isBrief, runs: [...runs, ...held.values()] };
}

/** Of its latest run, which has ended where it is still to be read. None in an empty conversation. */
export const statusOf = (thread: AgentThread | undefined) =>
  thread?.isBrief ? "completed" : thread?.runs.at(-1)?.status;

/** Whether the message that was sent under the key has arrived there. */
export const hasMessage = ({ runs, begunBy }: AgentThread, key: string) =>
  begunBy === key || runs.some(({ items }) => items.some(({ id }) => id === key));

export const timeOfThread = (thread: AgentThread) => Date.parse(thread.updatedAt || thread.createdAt) || 0;

export function groupThreadsByDay(threads: AgentThread[], now: Date) {
  const midnight = (daysAgo: number) =>
    new Date(now.getFullYear(), now.getMonth(), now.getDate() - daysAgo).getTime();
  const groups = [
    { key: "today", label: "今天", from: midnight(0), threads: [] as AgentThread[] },
    { key: "week", label: "最近一周", from: midnight(6), threads: [] },
    { key: "older", label: "一周前", from: -Infinity, threads: [] },
  ];
  const timed = threads.map((thread) => ({ thread, time: timeOfThread(thread) }));
  for (const { thread, time } of timed.sort((a, b) => b.time - a.time))
    groups.find(({ from }) => time >= from)?.threads.push(thread);
  return groups.filter((group) => group.threads.length > 0);
}

export interface RunVersionGroup {
  id: string;
  original: AgentRun;
  versions: AgentRun[];
}

/** One group is one turn: a request with every answer that was generated for it. */
export function groupRunVersions(runs: AgentRun[]): RunVersionGroup[] {
  const byId = new Map(runs.map((run) => [run.id, run]));
  const groups = new Map<string, RunVersionGroup>();
  for (const run of runs) {
    let root = run;
    const visited = new Set([run]);
    for (
      let earlier = byId.get(run.retryOf ?? "");
      earlier && !visited.has(earlier);
      earlier = byId.get(root.retryOf ?? "")
    ) {
      visited.add(earlier);
      root = earlier;
    }
    const group = groups.get(root.id) ?? { id: root.id, original: root, versions: [] };
    group.versions.push(run);
    groups.set(root.id, group);
  }
  return [...groups.values()];
}

/** What lies behind an answer. A confirmed step stands there once: as the action that followed. */
export const processOf = ({ items }: AgentRun) =>
  items.filter((item, place) =>
    item.type === "confirmation"
      ? item.decision === "cancelled" || (item.decision && items[place + 1]?.type !== "action")
      : ["plan", "progress", "action", "artifact"].includes(item.type),
  );

export function answerOfRun({ items }: AgentRun) {
  const result = items.findLast((item) => item.type === "result");
  const messages = items.flatMap((item) =>
    item.type === "agent_message" && item.content ? [item.content] : [],
  );
  const text = result?.result.summary?.trim() ? result.result.summary : messages.join("\n\n");
  if (text || !result) return { result, text };
  return { result, text: result.result.status === "failure" ? "这次回复没有完成。" : "已经处理好了。" };
}
