import { type ReactNode, useState } from "react";
import { isComposing } from "@/core/ui/composition";
import { Button } from "../../../core/kit/Button";
import { Textarea } from "../../../core/kit/controls";
import { messages } from "../../../locales";

function focusAtEnd(field: HTMLTextAreaElement | null) {
  field?.focus();
  field?.setSelectionRange(field.value.length, field.value.length);
}

interface NoteFormProps {
  label: string;
  saveLabel: string;
  text: string;
  onChange(text: string): void;
  onSave(content: string): Promise<void>;
  onCancel(): void;
  /** Between the text and the buttons. */
  children?: ReactNode;
}

export function NoteForm({ label, saveLabel, text, onChange, onSave, onCancel, children }: NoteFormProps) {
  const [isSaving, setIsSaving] = useState(false);
  const canSave = text.trim() !== "" && !isSaving;

  async function save() {
    if (!canSave) return;
    setIsSaving(true);
    await onSave(text.trim());
    setIsSaving(false);
  }

  return (
    <div className="space-y-2">
      <Textarea
        ref={focusAtEnd}
        aria-label={label}
        placeholder={label}
        value={text}
        readOnly={isSaving}
        className="block min-h-25 resize-none"
        onChange={({ target }) => onChange(target.value)}
        onKeyDown={(event) =>
          event.key === "Enter" && (event.ctrlKey || event.metaKey) && !isComposing(event) && save()
        }
      />
      {children}
      <div className="flex justify-end gap-2">
        <Button variant="ghost" size="xs" onClick={onCancel}>
          {messages["common.notes.cancel"]()}
        </Button>
        <Button size="xs" disabled={!canSave} onClick={save}>
          {saveLabel}
        </Button>
      </div>
    </div>
  );
}
