/*
 * Tests the rules for conversations: merging server answers into held ones, grouping by turn and
 * by day, and choosing the steps behind an answer.
 */
import type { AgentRun, AgentRunItem, AgentThread } from "common/agent";
import { expect, test } from "vitest";
import {
  groupRunVersions,
  groupThreadsByDay,
  hasMessage,
  mergeThreadSnapshot,
  processOf,
  statusOf,
} from "./threads";

const run = (id: string, more: Partial<AgentRun> = {}): AgentRun => ({
  id,
  threadId: "a",
  status: "running",
  items: [],
  ...more,
});
/**
 * The id equals the time, which does no harm in the merge tests because mergeThreadSnapshot does
 * not compare ids.
 */
const thread = (updatedAt: string, runs: AgentRun[] = []): AgentThread => ({
  id: updatedAt,
  title: "",
  createdAt: updatedAt,
  updatedAt,
  runs,
});

test("a late answer of the server takes back nothing that a stream has brought", () => {
  // Cursor 5 beats the server's 4 and the local run stays; 1 loses to 2 and the server's run is
  // taken. The run that the server lacks moves to the end.
  const local = thread("2", [
    run("only here"),
    run("ahead", { eventCursor: 5 }),
    run("behind", { eventCursor: 1 }),
  ]);
  const server = thread("1", [run("ahead", { eventCursor: 4 }), run("behind", { eventCursor: 2 })]);
  expect(mergeThreadSnapshot(local, server)).toMatchObject({
    updatedAt: "2",
    runs: [{ eventCursor: 5 }, { eventCursor: 2 }, { id: "only here" }],
  });
});

// Each row gives the local copy, the server's answer and what the merge must show. The merged copy
// is whole only if a whole one carries the latest updatedAt.
test.each<[string, AgentThread, AgentThread, object]>([
  [
    "is still to be read",
    { ...thread("1"), isBrief: true },
    { ...thread("1"), isBrief: true },
    { isBrief: true },
  ],
  [
    "is whole where nothing has happened since",
    thread("1", [run("a")]),
    { ...thread("1"), isBrief: true },
    { isBrief: false, runs: [{ id: "a" }], status: "running" },
  ],
  [
    "keeps its runs until the later ones have come, and has ended",
    thread("1", [run("a")]),
    { ...thread("2"), isBrief: true },
    { isBrief: true, updatedAt: "2", runs: [{ id: "a" }], status: "completed" },
  ],
  [
    "is whole once they have",
    { ...thread("2", [run("a")]), isBrief: true },
    thread("2", [run("a"), run("b")]),
    { isBrief: false, runs: [{ id: "a" }, { id: "b" }] },
  ],
  [
    "is not whole by an answer from before them",
    { ...thread("2"), isBrief: true },
    thread("1", [run("a")]),
    { isBrief: true, updatedAt: "2", runs: [{ id: "a" }] },
  ],
])("a conversation that came without runs %s", (_what, local, server, shown) => {
  const merged = mergeThreadSnapshot(local, server);
  // The status is added because a brief thread reads as completed even when the run it holds is
  // still "running".
  expect({ ...merged, status: statusOf(merged) }).toMatchObject(shown);
});

test("a conversation that is still to be read is known by the message that began it", () => {
  const brief = { ...thread("1"), isBrief: true, begunBy: "key" };
  expect([hasMessage(brief, "key"), hasMessage(brief, "other")]).toEqual([true, false]);
});

test("regenerated answers join their turn; a missing or circular origin makes a turn of its own", () => {
  // Here c leads over b to a. From x the walk reaches y and stops, as x was visited already; from
  // y it stops at x, so the two never share a group.
  const origins = { a: undefined, b: "a", lost: "gone", c: "b", x: "y", y: "x" };
  const groups = groupRunVersions(Object.entries(origins).map(([id, retryOf]) => run(id, { retryOf })));
  expect(groups.map(({ versions }) => versions.map(({ id }) => id).join())).toEqual([
    "a,b,c",
    "lost",
    "x",
    "y",
  ]);
});

test("a confirmed step stands in the process once; one that was refused or cut off stands as a decision", () => {
  // "asked" is dropped because an action follows it, and "waiting" because nothing was decided.
  // "never begun" stays, since an error comes next and not an action.
  const items = [
    { id: "asked", type: "confirmation", decision: "confirmed" },
    { id: "done", type: "action" },
    { id: "refused", type: "confirmation", decision: "cancelled" },
    { id: "other", type: "action" },
    { id: "waiting", type: "confirmation" },
    { id: "never begun", type: "confirmation", decision: "confirmed" },
    { id: "why", type: "error" },
  ] as AgentRunItem[];
  expect(processOf(run("a", { items })).map(({ id }) => id)).toEqual([
    "done",
    "refused",
    "other",
    "never begun",
  ]);
});

// With now on 10 March, today starts at its midnight and the week six days earlier, at midnight of
// 4 March. An unreadable time counts as 0 and falls to the oldest group.
test.each([
  ["2030-03-10T00:00:00", "today"],
  ["2030-03-09T23:59:59", "week"],
  ["2030-03-04T00:00:00", "week"],
  ["2030-03-03T23:59:59", "older"],
  ["unreadable", "older"],
])("a conversation of %s is listed under %s", (time, key) =>
  expect(groupThreadsByDay([thread(time)], new Date("2030-03-10T15:00:00"))).toMatchObject([{ key }]),
);
