/*
 * Tests the matrix store against a simulated network that can hold, refuse or drop requests. Each
 * test starts with two loaded tasks, both low-low, makes changes without waiting for their
 * answers, and then compares what is shown and said once the network is quiet.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { createNetwork } from "../state/testing";
import { createMatrix } from "./matrix-store";

let network: ReturnType<typeof createNetwork>;
let matrix: ReturnType<typeof createMatrix>;
let messages: string[];

beforeEach(async () => {
  network = createNetwork();
  messages = [];
  // Successes and failures go into one list, so that their order is tested too.
  const say = (text: string) => void messages.push(text);
  matrix = createMatrix({ success: say, error: say });
  for (const title of ["甲", "乙"]) await network.add({ title, importance: "low", urgency: "low" });
  await matrix.load();
});
afterEach(() => network.close());

/**
 * Looks the task up anew each time, because a change puts another object in its place.
 */
function find(title: string) {
  const todo = matrix.getState().todos?.find((each) => each.title === title);
  if (!todo) throw new Error(`没有任务「${title}」`);
  return todo;
}
const shown = () =>
  ["甲", "乙"].map((title) => {
    const { importance, urgency, completed } = find(title);
    return `${title} ${importance}-${urgency}${completed ? " 完成" : ""}`;
  });

test("changes that follow each other are never undone by an answer from between them", async () => {
  // Holds back the reload that follows the first move, so that the next two changes are made while
  // it is on its way.
  const release = network.hold(/^GET \/todos/);
  matrix.moveTodo(find("甲").id, "high-high");
  await expect.poll(() => messages).toEqual(["已移动到重要且紧急"]);
  matrix.moveTodo(find("乙").id, "high-low");
  matrix.toggleTodo(find("甲"));
  const expected = ["甲 high-high 完成", "乙 high-low"];
  // Collects every state from here on, since a wrong one might show for a moment and be gone by
  // the end.
  const seen = [shown()];
  matrix.subscribe(() => seen.push(shown()));
  release();
  await network.quiet();
  for (const state of seen) expect(state).toEqual(expected);
  // The server keeps a single priority here: high-high arrives as high, and high-low as medium.
  expect(await network.todos("title", "priority", "completed")).toEqual(
    expect.arrayContaining([
      { title: "甲", priority: "high", completed: true },
      { title: "乙", priority: "medium", completed: false },
    ]),
  );
});

test.each([0, 1, 2])(
  "a tick taken back on its way leaves the task open, with %i of the two refused",
  async (refusals) => {
    for (let count = 0; count < refusals; count++) network.refuse(/^PUT/, 403);
    // The second press finds the task already ticked and so takes the tick back, before the first
    // request is answered.
    for (const _press of ["tick", "back"]) matrix.toggleTodo(find("甲"));
    await network.quiet();
    expect(shown()).toEqual(["甲 low-low", "乙 low-low"]);
    // A refused tick is not mentioned, since the user has already taken it back. Only the refusal
    // of the last press is told.
    expect(messages).toEqual(refusals === 2 ? ["恢复失败：服务器不同意"] : []);
  },
);

test("a refused change goes back, but not what was changed since", async () => {
  network.refuse(/^PUT/, 403);
  matrix.moveTodo(find("甲").id, "high-high");
  matrix.toggleTodo(find("甲"));
  await network.quiet();
  // The move and the tick touch different fields. The refused move returns to low-low while the
  // tick stays, and each has its own message.
  expect(shown()).toEqual(["甲 low-low 完成", "乙 low-low"]);
  expect(messages).toEqual(["移动失败：服务器不同意", "任务已完成"]);

  network.goOffline();
  matrix.toggleTodo(find("甲"));
  await network.quiet();
  expect(shown()).toEqual(["甲 low-low 完成", "乙 low-low"]);
  expect(messages.slice(2)).toEqual(["恢复失败：网络连接失败，请检查网络设置"]);
});
