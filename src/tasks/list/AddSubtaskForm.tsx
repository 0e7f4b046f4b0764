import { Plus } from "lucide-react";
import { useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { useUnloadGuard } from "@/core/saving";
import { isComposing } from "@/core/ui";

export function AddSubtaskForm({ onAdd }: { onAdd(title: string): void }) {
  const [title, setTitle] = useState("");
  useUnloadGuard(title.trim() !== "");
  const field = useRef<HTMLInputElement>(null);

  // A load may take the row away under the typing hand. What the user has turned away from is not added.
  const addWhatIsLeft = useEffectEvent(() => {
    if (title.trim() && document.activeElement === field.current) onAdd(title.trim());
  });
  useLayoutEffect(() => () => addWhatIsLeft(), []);

  return (
    <form
      className="task-add"
      onSubmit={(event) => {
        event.preventDefault();
        if (!title.trim()) return;
        onAdd(title.trim());
        setTitle("");
      }}
    >
      <Plus size={14} aria-hidden="true" />
      <input
        ref={field}
        placeholder="添加子任务..."
        value={title}
        onChange={(event) => setTitle(event.target.value)}
        onKeyDown={(event) => event.key === "Enter" && isComposing(event) && event.preventDefault()}
      />
      {title.trim() && <button type="submit">添加</button>}
    </form>
  );
}
