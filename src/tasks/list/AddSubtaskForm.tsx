/*
 * Draws the line that adds a subtask under one parent, holding the typed text both in React state
 * and in a kept copy for that user and parent. Edits go through change, which writes both places;
 * submitting goes through add, which passes the trimmed title to onAdd and then empties both.
 */
import { Plus } from "lucide-react";
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { useUnloadGuard } from "@/core/saving";
import { isComposing } from "@/core/ui";
import { useLastSubtaskDropTarget } from "../drag/useDropTarget";
import { keptText } from "../quick-add/kept-text";
import { useTasksStore } from "../state/TasksProvider";

interface AddSubtaskFormProps {
  parentId: number;
  onAdd(title: string): void;
}

export function AddSubtaskForm({ parentId, onAdd }: AddSubtaskFormProps) {
  const store = useTasksStore();
  // Made once per mount, so the reads, the writes and the follow effect all work on the same
  // object.
  const [kept] = useState(() => keptText(store.getState().userId, parentId));
  const [title, setTitle] = useState(kept.read);
  useUnloadGuard(title !== kept.read());
  useEffect(() => kept.follow(setTitle), [kept]);
  const dropTarget = useLastSubtaskDropTarget(parentId);
  const field = useRef<HTMLInputElement>(null);

  function change(text: string) {
    setTitle(text);
    kept.keep(text);
  }
  function add() {
    // The button is hidden for blank text, but Enter can still submit the form, so blank titles
    // are stopped here.
    if (!title.trim()) return;
    onAdd(title.trim());
    change("");
  }

  // A load may take the parent away under the typing hand. Otherwise the text waits for the row to come back.
  const addWhatIsLeft = useEffectEvent(() => {
    if (document.activeElement === field.current && !store.getState().todosById.has(parentId)) add();
  });
  // A layout cleanup runs before the input leaves the document, so the focus test can still find
  // it; an ordinary effect's cleanup would come too late.
  useLayoutEffect(() => () => addWhatIsLeft(), []);

  return (
    <form
      className="task-add"
      {...dropTarget}
      onSubmit={(event) => {
        event.preventDefault();
        add();
      }}
    >
      <Plus size={14} aria-hidden="true" />
      <input
        ref={field}
        placeholder="添加子任务..."
        value={title}
        onChange={(event) => change(event.target.value)}
        onKeyDown={(event) => event.key === "Enter" && isComposing(event) && event.preventDefault()}
      />
      {title.trim() && <button type="submit">添加</button>}
    </form>
  );
}
