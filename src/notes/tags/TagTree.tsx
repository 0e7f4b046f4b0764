import { useMemo } from "react";
import { useNotes } from "../state/NotesProvider";
import { TagRow } from "./TagRow";
import { buildTagTree } from "./tag-tree";

/** All tags of the notes, those with a common path below it. */
export function TagTree() {
  const tags = useNotes((state) => state.tags);
  const order = useNotes((state) => state.tagOrder);
  const roots = useMemo(() => buildTagTree(tags, order), [tags, order]);
  if (roots.length === 0) return <p className="px-2 py-1 text-faint text-sm">输入 #标签 后会出现在这里</p>;
  return roots.map((node) => <TagRow key={node.tag.name} node={node} depth={0} />);
}
