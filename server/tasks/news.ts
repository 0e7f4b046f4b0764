import { newId } from "common/new-id";
import type { Backend } from "../core/backend";
import { perBackend } from "../core/jobs";
import { joinJson, type WrittenTree } from "./json";

/** A list as pages have it. */
interface HeldList {
  user: number;
  name: string;
  /** One line for each top-level task, without any of its text, so that nothing of a deleted one stays here. */
  states: string;
}

/** The latest last. */
const heldLists = perBackend(() => new Set<HeldList>());

/** In characters, for all users together. A task takes about a dozen. */
const MOST_HELD = 16_000_000;
const OF_EACH = 100;

function hold(held: Set<HeldList>, list: HeldList) {
  held.delete(list);
  held.add(list);
  let room = MOST_HELD;
  for (const each of [...held].reverse()) {
    room -= each.states.length + OF_EACH;
    if (room < 0) held.delete(each);
  }
}

/** For an account that is removed: its name stands in the states of the tasks that were assigned to it. */
export const forgetHeldLists = (backend: Backend) => heldLists(backend).clear();

/**
 * All tasks of a user as `TodoNews`. Those that the list `since` has too are told by their places there; when it is not
 * held, all travel.
 */
export function newsJson(backend: Backend, user: number, trees: WrittenTree[], since: string) {
  const held = heldLists(backend);
  const own = [...held].filter((list) => list.user === user);
  const known = own.find(({ name }) => name === since);
  const places = new Map(known?.states.split("\n").map((state, place) => [state, place]));

  const states = trees.map(({ state }) => state).join("\n");
  const list = own.find((each) => each.states === states) ?? { user, name: newId(), states };
  hold(held, list);

  const news: (WrittenTree | { from: number; to: number })[] = [];
  for (const tree of trees) {
    const place = places.get(tree.state);
    const last = news.at(-1);
    if (place === undefined) news.push(tree);
    else if (last && "to" in last && last.to === place) last.to++;
    else news.push({ from: place, to: place + 1 });
  }
  const partsOf = (each: (typeof news)[number]) =>
    "to" in each ? [Buffer.from(`[${each.from},${each.to}]`)] : each.parts;
  return joinJson([[Buffer.from(`"${list.name}"`)], ...news.map(partsOf)]);
}
