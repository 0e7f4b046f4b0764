/*
 * Edits a title in a growing text area whose value is held by the caller. Line breaks, as from
 * pasted text, are folded with the blanks around them into one space, so "a \n b" arrives as "a
 * b".
 */
import { classes, GrowingTextArea, isComposing } from "@/core/ui";

interface TitleFieldProps {
  label: string;
  value: string;
  onChange(title: string): void;
  /** The focus has left the field. */
  onLeave(): void;
  isDone?: boolean;
  readOnly?: boolean;
}

/** One line of text that wraps where it is long. */
export function TitleField(props: TitleFieldProps) {
  const { label, value, onChange, onLeave, isDone, readOnly } = props;
  return (
    <GrowingTextArea
      aria-label={label}
      placeholder={label}
      value={value}
      readOnly={readOnly}
      onChange={(event) => onChange(event.target.value.replace(/\s*\n\s*/g, " "))}
      onBlur={onLeave}
      onKeyDown={(event) => {
        // While an input method is composing, Enter confirms its suggestion and must not end the
        // editing.
        if (event.key !== "Enter" || isComposing(event)) return;
        event.preventDefault();
        // Losing the focus runs `onLeave`, so Enter and a press elsewhere end in the same way.
        event.currentTarget.blur();
      }}
      boxClassName="pt-4 pb-1"
      className={classes(
        "overflow-hidden bg-transparent px-0 py-1 font-semibold text-[20px]! leading-7 outline-none",
        isDone && "text-faint line-through decoration-line-strong",
      )}
    />
  );
}
