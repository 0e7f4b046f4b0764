import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { isComposing } from "@/core/ui";

export interface NameFieldProps {
  label: string;
  /** The name as it is now. */
  name: string;
  /** What the field starts with. */
  value: string;
  /** Takes the field away unless it fails. */
  onRename(value: string): Promise<void>;
  onCancel(): void;
}

/** Changes a name in place. Enter and leaving the field save it, Escape drops what was typed. */
export function NameField({ label, name, value, onRename, onCancel }: NameFieldProps) {
  const [text, setText] = useState(value);
  const field = useRef<HTMLInputElement>(null);
  const isSaving = useRef(false);
  /** Taking the field away blurs it, and that must not save a second time, or after Escape at all. */
  const ignoresBlur = useRef(false);

  useEffect(() => {
    field.current?.focus({ preventScroll: true });
    field.current?.select();
  }, []);

  function cancel() {
    ignoresBlur.current = true;
    onCancel();
  }

  async function save() {
    if (isSaving.current) return;
    if (!text.trim() || text.trim() === name) return cancel();
    ignoresBlur.current = true;
    isSaving.current = true;
    await onRename(text);
    isSaving.current = false;
  }

  function onKeyDown(event: KeyboardEvent) {
    if (isComposing(event) || (event.key !== "Enter" && event.key !== "Escape")) return;
    event.preventDefault();
    event.stopPropagation();
    if (event.key === "Enter") save();
    else cancel();
  }

  return (
    <input
      ref={field}
      aria-label={label}
      value={text}
      onChange={(event) => {
        ignoresBlur.current = false;
        setText(event.target.value);
      }}
      onBlur={() => !ignoresBlur.current && save()}
      onKeyDown={onKeyDown}
      className="-mx-1 h-6 min-w-0 flex-1 rounded-sm border border-accent bg-raised px-1 text-ink outline-2 outline-accent/25"
    />
  );
}
