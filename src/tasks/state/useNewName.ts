import { newId } from "common/new-id";
import { useState } from "react";
import type { NewItemKind } from "./state";
import { useTasks, useTasksStore } from "./TasksProvider";

/** The name in the form for a new item, and how to change it. */
export function useNewName(kind: NewItemKind) {
  const store = useTasksStore();
  const name = useTasks((state) => state.newNames[kind]?.text ?? "");
  // A name that is corrected in one form after a lost answer is that of the same item; in the next form, of another.
  const [key] = useState(newId);
  const setName = (text: string) =>
    store.setState(({ newNames }) => ({ newNames: { ...newNames, [kind]: { text, key } } }));
  return [name, setName] as const;
}
