import { Plus } from "lucide-react";
import { useState } from "react";
import { isComposing } from "@/core/ui";

export function AddSubtaskForm({ onAdd }: { onAdd(title: string): void }) {
  const [title, setTitle] = useState("");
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
        placeholder="添加子任务..."
        value={title}
        onChange={(event) => setTitle(event.target.value)}
        onKeyDown={(event) => event.key === "Enter" && isComposing(event) && event.preventDefault()}
      />
      {title.trim() && <button type="submit">添加</button>}
    </form>
  );
}
