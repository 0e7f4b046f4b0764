import { bySortOrder } from "common/sort-order";
import type { StoredTodo } from "./records";
import type { Found } from "./todos";
import { MOST_DEPTH } from "./tree";

/**
 * The page asks for every task again after most changes. A record never changes in place, so its bytes are written
 * once; only what depends on the reader and on other records is added each time.
 */
const written = new WeakMap<StoredTodo, Buffer>();

function bytesOf(todo: StoredTodo): Buffer {
  const known = written.get(todo);
  if (known) return known;
  const bytes = Buffer.from(JSON.stringify(withoutInternals(todo)).slice(0, -1));
  written.set(todo, bytes);
  return bytes;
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

/**
 * The tasks as a JSON array in their manual order. As a tree, each child stands in the `subtasks` of its parent if
 * that is there; flat, every task stands for itself.
 */
export function todosJson(
  found: Found[],
  nameOf: (user: number) => string | undefined,
  form: "tree" | "flat",
): Buffer<ArrayBuffer> {
  const present = new Set(form === "tree" ? found.map(({ todo }) => todo.id) : []);
  const children = new Map<number | null, Found[]>();
  for (const each of found) {
    const { parent_id } = each.todo;
    const parent = parent_id !== null && present.has(parent_id) ? parent_id : null;
    const siblings = children.get(parent);
    if (siblings) siblings.push(each);
    else children.set(parent, [each]);
  }

  const parts: Buffer[] = [];
  const joints = new Map<string, Buffer>();
  const jointOf = ({ todo, role }: Found) => {
    const name = todo.assignee_id === null ? null : (nameOf(todo.assignee_id) ?? null);
    const text = `,"assignee_name":${JSON.stringify(name)},"access_role":"${role}","subtasks":[`;
    const joint = joints.get(text) ?? Buffer.from(text);
    joints.set(text, joint);
    return joint;
  };
  const write = (parent: number | null, depth: number) => {
    const siblings = children.get(parent) ?? [];
    // Tasks that are too deep from before the bound stand side by side on the last level.
    const isLast = depth === MOST_DEPTH;
    for (const { todo } of isLast ? siblings : []) {
      for (const child of children.get(todo.id) ?? []) {
        // The page builds its own tree from `parent_id`.
        siblings.push({ ...child, todo: { ...child.todo, parent_id: parent } });
      }
    }
    siblings.sort((a, b) => bySortOrder(a.todo, b.todo));
    for (const [index, each] of siblings.entries()) {
      if (index > 0) parts.push(COMMA);
      parts.push(bytesOf(each.todo), jointOf(each));
      if (!isLast) write(each.todo.id, depth + 1);
      parts.push(END);
    }
  };
  write(null, 0);
  return Buffer.concat([Buffer.from("["), ...parts, Buffer.from("]")]);
}
