import { compareNames } from "common/collation";
import { isInTag, parentTagPath } from "common/tag-paths";
import { splitCodes } from "common/task-codes";
import type { Todo, TodoTag } from "common/tasks";

export const tagLeafName = (name: string) => name.split("/").findLast(Boolean) ?? name;

/** Whether a task has the tag or one below it. */
export const todoHasTag = (todo: Pick<Todo, "tags">, tag: string) =>
  splitCodes(todo.tags).some((own) => isInTag(own, tag));

/** Parents before their children, siblings in the user's order; a tag whose parent path is no tag is a root. */
export function orderTagsAsTree(tags: TodoTag[]): TodoTag[] {
  const children = new Map<string | null, TodoTag[]>([[null, []]]);
  for (const tag of tags) children.set(tag.name, []);
  const inOrder = tags.toSorted((a, b) => a.sort_order - b.sort_order || compareNames(a.name, b.name));
  for (const tag of inOrder) (children.get(parentTagPath(tag.name)) ?? children.get(null))?.push(tag);

  const ordered = new Map<string, TodoTag>();
  const walk = (siblings: TodoTag[]) => {
    for (const tag of siblings) {
      if (ordered.has(tag.name)) continue;
      ordered.set(tag.name, tag);
      walk(children.get(tag.name) ?? []);
    }
  };
  walk(children.get(null) ?? []);
  return [...ordered.values()];
}
