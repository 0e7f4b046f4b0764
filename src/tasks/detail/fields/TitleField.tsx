import { classes, isComposing } from "@/core/ui";

interface TitleFieldProps {
  label: string;
  value: string;
  onChange(title: string): void;
  /** The focus has left the field. */
  onLeave(): void;
  isDone?: boolean;
  readOnly?: boolean;
}

const SIZE =
  "col-start-1 row-start-1 wrap-anywhere whitespace-pre-wrap px-0 py-1 font-semibold text-[20px]! leading-7";

/** One line of text that wraps where it is long. */
export function TitleField(props: TitleFieldProps) {
  const { label, value, onChange, onLeave, isDone, readOnly } = props;
  return (
    <div className="grid pt-4 pb-1">
      {/* The field gets the height of this copy of its text. */}
      <span aria-hidden className={classes(SIZE, "invisible")}>
        {value}{" "}
      </span>
      <textarea
        rows={1}
        aria-label={label}
        placeholder={label}
        value={value}
        readOnly={readOnly}
        onChange={(event) => onChange(event.target.value.replace(/\s*\n\s*/g, " "))}
        onBlur={onLeave}
        onKeyDown={(event) => {
          if (event.key !== "Enter" || isComposing(event)) return;
          event.preventDefault();
          event.currentTarget.blur();
        }}
        className={classes(
          SIZE,
          "resize-none overflow-hidden bg-transparent outline-none",
          isDone && "text-faint line-through decoration-line-strong",
        )}
      />
    </div>
  );
}
