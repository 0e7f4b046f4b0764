import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useRef } from "react";
import { useAction } from "@/core/async";
import { useFormGuard } from "@/core/saving";
import { Button, isComposing, TextInput } from "@/core/ui";
import type { NewItemKind } from "../state/state";
import { useNewName } from "../state/useNewName";

interface NewItemFormProps {
  kind: NewItemKind;
  /** Names the field, and stands in it while it is empty. */
  label: string;
  /** A line above the field. */
  hint?: string;
  /** Takes the form away unless it fails. */
  onCreate(name: string): Promise<void>;
  onCancel(): void;
  /** Takes the cursor after the new item was made. Otherwise it goes back to where it was. */
  takeCursor?(): void;
  /** Further choices, below the field. */
  children?: ReactNode;
}

/** A form that opens in the sidebar where the new item will stand. */
export function NewItemForm({
  kind,
  label,
  hint,
  onCreate,
  onCancel,
  takeCursor,
  children,
}: NewItemFormProps) {
  const [name, setName] = useNewName(kind);
  const { run, isBusy: busy } = useAction();
  useFormGuard(!busy && name.trim() !== "", `「${name}」尚未添加，确定放弃吗？`);
  const form = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const isCreating = useRef(false);
  const goOn = useEffectEvent(() => takeCursor?.());

  useEffect(() => {
    const opener = document.activeElement;
    field.current?.focus({ preventScroll: true });
    form.current?.scrollIntoView({ block: "nearest" });
    return () => {
      if (document.activeElement !== document.body) return;
      if (opener instanceof HTMLElement) opener.focus({ preventScroll: true });
      if (isCreating.current) goOn();
    };
  }, []);

  function cancel() {
    isCreating.current = false;
    setName("");
    onCancel();
  }

  function create() {
    if (!name.trim()) return;
    run(async () => {
      isCreating.current = true;
      await onCreate(name);
      isCreating.current = false;
    });
  }

  function onKeyDown(event: KeyboardEvent) {
    if (isComposing(event) || (event.key !== "Enter" && event.key !== "Escape")) return;
    event.preventDefault();
    event.stopPropagation();
    if (event.key === "Enter") create();
    else cancel();
  }

  return (
    <div ref={form} className="my-1 space-y-2 rounded-md border border-line bg-raised p-2">
      {hint && <p className="truncate text-muted text-xs">{hint}</p>}
      <TextInput
        ref={field}
        aria-label={label}
        placeholder={label}
        className="placeholder:text-xs"
        value={name}
        readOnly={busy}
        onChange={(event) => setName(event.target.value)}
        onKeyDown={onKeyDown}
      />
      {children}
      <div className="flex justify-end gap-1">
        <Button kind="quiet" size="sm" onClick={cancel}>
          取消
        </Button>
        <Button kind="primary" size="sm" busy={busy} disabled={!name.trim()} onClick={create}>
          添加
        </Button>
      </div>
    </div>
  );
}
