import { type KeyboardEvent, useEffect, useEffectEvent, useRef, useState } from "react";
import { onPageHidden, useUnloadGuard } from "@/core/saving";
import { isComposing } from "@/core/ui";

export interface RenameFieldProps {
  label: string;
  /** The name as it is now. */
  name: string;
  /** What the field starts with, where that is not the name. */
  value?: string;
  /** Takes the field away unless it fails. */
  onRename(name: string): unknown;
  onCancel(): void;
}

/** Changes a name in place. Enter and leaving the field save it, Escape drops what was typed. */
export function RenameField({ label, name, value = name, onRename, onCancel }: RenameFieldProps) {
  const [text, setText] = useState(value);
  /** The name may change elsewhere meanwhile, and an untouched field must not bring this one back. */
  const [firstName] = useState(name);
  const field = useRef<HTMLInputElement>(null);
  const isSaving = useRef(false);
  /** Taking the field away blurs it, and that must not save a second time, or after Escape at all. */
  const ignoresBlur = useRef(false);

  useUnloadGuard(text !== value);

  // A row that goes away, as after a load, takes the field along without a blur.
  const saveWhatIsLeft = useEffectEvent(() => {
    if (!ignoresBlur.current && text !== value && text !== firstName) end(text.trim());
  });

  useEffect(() => {
    field.current?.focus({ preventScroll: true });
    field.current?.select();
    const stopSaving = onPageHidden(saveWhatIsLeft);
    return () => {
      stopSaving();
      saveWhatIsLeft();
    };
  }, []);

  async function end(wanted: string) {
    if (isSaving.current) return;
    ignoresBlur.current = true;
    if (!wanted || wanted === name || wanted === firstName) return onCancel();
    isSaving.current = true;
    await onRename(wanted);
    isSaving.current = false;
  }

  function onKeyDown(event: KeyboardEvent) {
    event.stopPropagation();
    if (isComposing(event) || (event.key !== "Enter" && event.key !== "Escape")) return;
    event.preventDefault();
    end(event.key === "Enter" ? text.trim() : name);
    event.currentTarget.closest<HTMLElement>("[data-task-id]")?.focus({ preventScroll: true });
  }

  return (
    <input
      ref={field}
      aria-label={label}
      value={text}
      // The margins keep the text where the name stood.
      className="-my-1 -ml-[5px] h-7 min-w-0 flex-1 rounded-md border border-accent bg-raised px-1 text-ink outline-2 outline-accent/25 outline-offset-0"
      onChange={(event) => {
        ignoresBlur.current = false;
        setText(event.target.value);
      }}
      onBlur={() => !ignoresBlur.current && end(text.trim())}
      onKeyDown={onKeyDown}
      // The browser's own menu has cut and paste.
      onContextMenu={(event) => event.stopPropagation()}
    />
  );
}
