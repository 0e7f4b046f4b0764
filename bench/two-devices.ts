import { setTimeout } from "node:timers/promises";
import type { Todo } from "common/tasks";
import type { Account, Backend } from "../tests/support/backend";
import { register } from "../tests/support/test";
import { type Device, openDevice } from "./device";
import type { Row, Tools } from "./tools";

/** One account for each. A seed fixes the choices, though not the timing. Others with SEEDS=4,5,6. */
const SEEDS = (process.env.SEEDS ?? "1,2,3").split(",").map(Number);
const STEPS = 90;
const MOST_SETTLING_MS = 30_000;

/** Every change types a mark of its own, and only ever adds to a text. A task's first mark is its name. */
const MARKS = /〔\d+〕/g;
const nameOf = (title: string) => title.match(MARKS)?.[0] ?? "";

interface Change {
  kind: "new task" | "subtask" | "rename" | "title" | "description" | "tick";
  device: Device;
  task: string;
  /** A tick has none. */
  mark?: string;
  /** The same device deleted the task afterwards, and so may have taken the change back. */
  isWithdrawn?: boolean;
}

function createDice(seed: number) {
  let state = seed;
  return <Side>(sides: readonly Side[]) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return sides[Math.floor((state / 2 ** 32) * sides.length)];
  };
}

const flat = (todos: Todo[]): Todo[] => todos.flatMap((todo) => [todo, ...flat(todo.subtasks ?? [])]);

/** All that the server has, with what lay in the trash. */
async function everything(backend: Backend, account: Account) {
  const alive = new Set(flat(await backend.call<Todo[]>(account, "/todos")).map(({ id }) => id));
  for (const { id } of await backend.call<Todo[]>(account, "/todos/trash"))
    await backend.call(account, `/todos/${id}/restore`, {});
  const todos = flat(await backend.call<Todo[]>(account, "/todos"));
  return todos.map((todo) => ({ ...todo, wasDeleted: !alive.has(todo.id) }));
}

async function run(tools: Tools, seed: number) {
  const { backend } = tools;
  const account = await register(backend);
  const pick = createDice(seed);
  let marks = 0;
  const newMark = () => `〔${++marks}〕`;
  const changes: Change[] = [];
  const offers: string[] = [];
  const parents = new Map<string, string>();

  // Few tasks, so that the devices meet. Only a task that has a subtask shows the field for more.
  for (let count = 0; count < 4; count++) {
    const parent = await backend.call<Todo>(account, "/todos", { title: newMark() });
    const child = await backend.call<Todo>(account, "/todos", { title: newMark(), parent_id: parent.id });
    parents.set(child.title, parent.title);
  }
  const devices = await Promise.all([openDevice(tools, account), openDevice(tools, account)]);

  const typing =
    (kind: Change["kind"], type: (device: Device, task: string, mark: string) => Promise<boolean>) =>
    async (device: Device, task: string) => {
      const mark = newMark();
      if (await type(device, task, mark)) changes.push({ kind, device, task, mark });
    };
  const rename = typing("rename", (device, task, mark) => device.rename(task, mark));
  const title = typing("title", (device, task, mark) => device.type(task, "任务标题", mark));
  const description = typing("description", (device, task, mark) => device.type(task, "任务描述", mark));

  async function add(device: Device) {
    const mark = newMark();
    if (await device.add(mark)) changes.push({ kind: "new task", device, task: mark, mark });
  }
  async function addSubtask(device: Device) {
    const parent = nameOf(pick(await device.parents()) ?? "");
    const mark = newMark();
    if (!parent || !(await device.addSubtask(parent, mark))) return;
    parents.set(mark, parent);
    changes.push({ kind: "subtask", device, task: mark, mark });
  }
  async function tick(device: Device, task: string) {
    if (await device.tick(task)) changes.push({ kind: "tick", device, task });
  }
  async function remove(device: Device, task: string) {
    if (!(await device.remove(task))) return;
    for (const change of changes)
      if (change.device === device && [change.task, parents.get(change.task)].includes(task))
        change.isWithdrawn = true;
  }
  /** The other device goes on writing into a task that it cannot know to be gone. */
  async function removeUnderOther(device: Device, task: string) {
    await remove(device, task);
    const other = devices.find((each) => each !== device);
    if (other && (await other.titles()).some((shown) => nameOf(shown) === task))
      await pick([rename, title, description])?.(other, task);
  }
  const decide = async (device: Device) => void offers.push(...(await device.giveUpConflicts()));

  const edits = [rename, rename, rename, title, description, description, add, add, addSubtask, addSubtask];
  const actions = [...edits, ...edits, tick, remove, removeUnderOther, decide, decide];
  const connect = (device: Device) => device.connect();
  const weather: (((device: Device) => unknown) | null)[] = [
    (device) => device.cut(true),
    (device) => device.cut(false),
    (device) => device.plan("answer lost"),
    (device) => device.plan("answer lost"),
    (device) => device.plan("unavailable"),
    (device) => device.plan("slow"),
    (device) => device.reload(),
    ...Array(5).fill(connect),
    ...Array(8).fill(null),
  ];

  for (let step = 0; step < STEPS; step++) {
    const device = pick(devices) ?? devices[0];
    await pick(weather)?.(device);
    const task = nameOf(pick(await device.titles()) ?? "");
    await (task ? pick(actions) : add)?.(device, task);
  }

  /** Until nothing waits any more, for longer than the pause after which a panel saves. */
  async function settle(device: Device) {
    const end = Date.now() + MOST_SETTLING_MS;
    for (let calm = 0; calm < 5; calm = (await device.isIdle()) ? calm + 1 : 0) {
      if (Date.now() > end) throw new Error(`Seed ${seed}: a change neither arrives nor is offered`);
      await device.connect();
      await device.addAgain();
      await decide(device);
      await setTimeout(200);
    }
  }
  await Promise.all(devices.map(settle));

  const todos = await everything(backend, account);
  const stored = todos.flatMap((todo) => `${todo.title} ${todo.description}`.match(MARKS) ?? []);
  const timesStored = ({ mark, task }: Change) =>
    mark
      ? stored.filter((each) => each === mark).length
      : Number(todos.some((todo) => nameOf(todo.title) === task && (todo.completed || todo.wasDeleted)));
  const isOffered = ({ mark, task }: Change) =>
    offers.some((offer) => (mark ? offer.includes(mark) : offer.includes(task) && offer.includes("已完成")));
  const isLost = (change: Change) => timesStored(change) === 0 && !change.isWithdrawn && !isOffered(change);

  // A text that had to give way in the panel is offered when its task is opened again, be it done by now.
  for (const { id, completed } of todos)
    if (completed) await backend.call(account, `/todos/${id}`, { completed: false }, "PUT");
  for (const change of changes) {
    if (!isLost(change) || !["title", "description"].includes(change.kind)) continue;
    if (!(await change.device.look(change.task))) {
      await change.device.reload();
      await change.device.look(change.task, { isAwaited: true });
    }
    await decide(change.device);
  }
  await Promise.all(devices.map((device) => device.close()));

  const faults = changes.filter((change) => isLost(change) || timesStored(change) > 1);
  for (const fault of faults)
    console.error(
      `Seed ${seed}: ${fault.kind} ${fault.mark ?? ""} of ${fault.task} ${isLost(fault) ? "lost" : "doubled"}`,
    );
  return {
    made: changes.length,
    offered: changes.filter((change) => timesStored(change) === 0 && isOffered(change)).length,
    faults: faults.length,
  };
}

/** Random work on two devices with a bad network: every change is on the server once, or was offered as a conflict. */
export async function twoDevices(tools: Tools): Promise<Row[]> {
  const runs = await Promise.all(SEEDS.map((seed) => run(tools, seed)));
  const sum = (key: keyof (typeof runs)[number]) => runs.reduce((total, each) => total + each[key], 0);
  return [
    {
      what: "Two devices, bad network: changes lost or doubled",
      value: sum("faults"),
      unit: "changes",
      limit: 0,
      detail: `${sum("made")} made, ${sum("offered")} offered as conflicts`,
    },
  ];
}
