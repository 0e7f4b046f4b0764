import { useEffect, useRef, useState } from "react";
import { isComposing } from "@/core/ui";

interface RenameFieldProps {
  title: string;
  onRename(title: string): void;
  onCancel(): void;
}

/** Edits a title in place. Enter and leaving the field keep the text, Escape drops it. */
export function RenameField({ title, onRename, onCancel }: RenameFieldProps) {
  const [text, setText] = useState(title);
  const field = useRef<HTMLInputElement>(null);
  const ended = useRef(false);

  useEffect(() => {
    field.current?.focus({ preventScroll: true });
    field.current?.select();
  }, []);

  function end(newTitle: string) {
    // Taking the field away may blur it, which must not end the rename a second time.
    if (ended.current) return;
    ended.current = true;
    const trimmed = newTitle.trim();
    if (trimmed && trimmed !== title) onRename(trimmed);
    else onCancel();
  }

  return (
    <input
      ref={field}
      className="task-rename"
      aria-label={`重命名任务：${title}`}
      value={text}
      onChange={(event) => setText(event.target.value)}
      onBlur={() => end(text)}
      onClick={(event) => event.stopPropagation()}
      onDoubleClick={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        event.stopPropagation();
        if (isComposing(event) || (event.key !== "Enter" && event.key !== "Escape")) return;
        event.preventDefault();
        const row = event.currentTarget.closest<HTMLElement>("[data-task-id]");
        end(event.key === "Enter" ? text : title);
        row?.focus({ preventScroll: true });
      }}
    />
  );
}
