/*
 * A text field with save and cancel buttons, used for new and for edited notes. The parent owns
 * the text and says whether it would be a loss; the form adds the focus, the trimming, the
 * question before giving up and the lock during a save.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import { caretToEnd } from "@/core/ui/caretToEnd";
import { isComposing } from "@/core/ui/composition";
import { Button } from "../../../core/kit/Button";
import { Textarea } from "../../../core/kit/controls";
import { messages } from "../../../locales";

function focusAtEnd(field: HTMLTextAreaElement | null) {
  field?.focus();
  caretToEnd(field);
}

/**
 * Blocks until the reader answers, and is true when the text may be dropped.
 */
export const mayGiveUpNote = () => window.confirm(messages["common.notes.giveUpConfirm"]());

interface NoteFormProps {
  label: string;
  saveLabel: string;
  text: string;
  /** Whether there is anything to lose. */
  isTyped: boolean;
  onChange(text: string): void;
  /**
   * Gets the trimmed text. It has to resolve even when storing failed, because the buttons are
   * released only after it.
   */
  onSave(content: string): Promise<void>;
  onCancel(): void;
  /** Between the text and the buttons. */
  children?: ReactNode;
}

export function NoteForm(props: NoteFormProps) {
  const { label, saveLabel, text, isTyped, onChange, onSave, onCancel, children } = props;
  const field = useRef<HTMLTextAreaElement>(null);
  // Runs once per mount, so a parent that switches to another note needs a new `key` to move the
  // focus here again.
  useEffect(() => focusAtEnd(field.current), []);
  const [isSaving, setIsSaving] = useState(false);
  // Blank text cannot be saved, nor can anything during a running save, though typing goes on.
  const canSave = text.trim() !== "" && !isSaving;

  async function save() {
    // Ctrl+Enter or Cmd+Enter gets here without passing the disabled button, so the check is
    // needed again.
    if (!canSave) return;
    setIsSaving(true);
    await onSave(text.trim());
    setIsSaving(false);
  }

  function cancel() {
    // Unchanged text is dropped without a question; a refusal brings the reader back to the field.
    if (!isTyped || mayGiveUpNote()) onCancel();
    else field.current?.focus();
  }

  return (
    <div className="space-y-2">
      <Textarea
        ref={field}
        aria-label={label}
        placeholder={label}
        value={text}
        className="block min-h-25 resize-none"
        onChange={({ target }) => onChange(target.value)}
        onKeyDown={(event) =>
          event.key === "Enter" && (event.ctrlKey || event.metaKey) && !isComposing(event) && save()
        }
      />
      {children}
      <div className="flex justify-end gap-2">
        <Button variant="ghost" size="xs" disabled={isSaving} onClick={cancel}>
          {messages["common.notes.cancel"]()}
        </Button>
        <Button size="xs" disabled={!canSave} onClick={save}>
          {saveLabel}
        </Button>
      </div>
    </div>
  );
}
