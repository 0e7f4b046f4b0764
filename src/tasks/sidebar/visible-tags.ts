import { parentTagPath } from "common/tag-paths";
import type { TodoTag } from "common/tasks";
import { orderTagsAsTree, tagLeafName } from "../rules/tags";

export interface TagInTree {
  tag: TodoTag;
  /** The last part of the path; the whole one where no parent stands above it. */
  label: string;
  depth: number;
  hasChildren: boolean;
}

/** The tags in the order of their tree, without those that stand below a folded one. */
export function visibleTags(tags: TodoTag[], folded: ReadonlySet<string>): TagInTree[] {
  const parents = new Set(tags.map(({ name }) => parentTagPath(name)));
  const shown = new Map<string, TagInTree>();
  const known = new Set(tags.map(({ name }) => name));
  for (const tag of orderTagsAsTree(tags)) {
    const { name } = tag;
    const path = parentTagPath(name) ?? "";
    const parent = shown.get(path);
    if (known.has(path) && (!parent || folded.has(path))) continue;
    shown.set(name, {
      tag,
      label: tag.display_name || (parent ? tagLeafName(name) : name),
      depth: parent ? parent.depth + 1 : 0,
      hasChildren: parents.has(name),
    });
  }
  return [...shown.values()];
}
