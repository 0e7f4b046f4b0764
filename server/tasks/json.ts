import { bySortOrder } from "common/sort-order";
import type { StoredTodo } from "./records";
import type { Found } from "./todos";
import { MOST_DEPTH } from "./tree";

interface Written {
  bytes: Buffer;
  /** No other record, nor the same one after a change, ever gets this number while the server runs. */
  mark: number;
}

/**
 * The page asks for every task again after most changes. A record never changes in place, so its bytes are written
 * once; only what depends on the reader and on other records is added each time.
 */
const written = new WeakMap<StoredTodo, Written>();
let marks = 0;

function writtenOf(todo: StoredTodo): Written {
  const known = written.get(todo);
  if (known) return known;
  const bytes = Buffer.from(JSON.stringify(withoutInternals(todo)).slice(0, -1));
  const fresh = { bytes, mark: ++marks };
  written.set(todo, fresh);
  return fresh;
}

/** Leaving the keys out by a rest pattern takes four times as long. */
export const withoutInternals = (todo: StoredTodo) => ({
  ...todo,
  series: undefined,
  series_day: undefined,
  continued: undefined,
  trashed_with: undefined,
});

const COMMA = Buffer.from(",");
const END = Buffer.from("]}");

/** A task as it travels, with all that stands in its `subtasks`. */
export interface WrittenTree {
  parts: Buffer[];
  /** Two with the same state have the same bytes. */
  state: string;
}

/**
 * The tasks in their manual order. As a tree, each child stands in the `subtasks` of its parent if that is there; flat,
 * every task stands for itself.
 */
export function writeTodos(
  found: Found[],
  nameOf: (user: number) => string | undefined,
  form: "tree" | "flat",
): WrittenTree[] {
  const present = new Set(form === "tree" ? found.map(({ todo }) => todo.id) : []);
  const children = new Map<number | null, Found[]>();
  for (const each of found) {
    const { parent_id } = each.todo;
    const parent = parent_id !== null && present.has(parent_id) ? parent_id : null;
    const siblings = children.get(parent);
    if (siblings) siblings.push(each);
    else children.set(parent, [each]);
  }

  const trees: WrittenTree[] = [];
  const joints = new Map<string, Buffer>();
  const jointOf = (role: string, name: string) => {
    const known = joints.get(role + name);
    if (known) return known;
    const joint = Buffer.from(`,"assignee_name":${name},"access_role":"${role}","subtasks":[`);
    joints.set(role + name, joint);
    return joint;
  };
  const write = (parent: number | null, depth: number, above?: WrittenTree) => {
    const siblings = children.get(parent);
    if (!siblings) return;
    // Tasks that are too deep from before the bound stand side by side on the last level.
    const isLast = depth === MOST_DEPTH;
    for (const { todo } of isLast ? siblings : []) {
      for (const child of children.get(todo.id) ?? []) {
        // The page builds its own tree from `parent_id`.
        siblings.push({ ...child, todo: { ...child.todo, parent_id: parent } });
      }
    }
    siblings.sort((a, b) => bySortOrder(a.todo, b.todo));
    for (const [index, { todo, role }] of siblings.entries()) {
      const tree = above ?? { parts: [], state: "" };
      if (!above) trees.push(tree);
      else if (index > 0) tree.parts.push(COMMA);
      const { bytes, mark } = writtenOf(todo);
      const name = JSON.stringify(todo.assignee_id === null ? null : (nameOf(todo.assignee_id) ?? null));
      tree.parts.push(bytes, jointOf(role, name));
      tree.state += `${mark}${role}${name}`;
      if (!isLast) write(todo.id, depth + 1, tree);
      tree.parts.push(END);
    }
  };
  write(null, 0);
  return trees;
}

/** The JSON array of these. */
export function joinJson(items: Buffer[][]): Buffer<ArrayBuffer> {
  const all: Buffer[] = [Buffer.from("[")];
  for (const [index, parts] of items.entries()) {
    if (index > 0) all.push(COMMA);
    for (const part of parts) all.push(part);
  }
  return Buffer.concat([...all, Buffer.from("]")]);
}
