import { Search, X } from "lucide-react";
import { type ComponentProps, type ReactNode, useId } from "react";
import { IconButton } from "./Button";
import { classes } from "./classes";

interface FieldProps {
  label: ReactNode;
  hint?: ReactNode;
  error?: ReactNode;
  /** Gets the ids that tie the control to its label and to its hint or error. */
  children: (ids: { id: string; "aria-describedby"?: string }) => ReactNode;
  className?: string;
}

/** A label above a control, with a hint or an error below it. */
export function Field({ label, hint, error, children, className }: FieldProps) {
  const id = useId();
  const note = error ?? hint;
  const noteId = `${id}-note`;
  return (
    <div className={classes("flex flex-col gap-1", className)}>
      <label htmlFor={id} className="font-medium text-muted text-sm">
        {label}
      </label>
      {children({ id, "aria-describedby": note ? noteId : undefined })}
      {note && (
        <p id={noteId} className={classes("text-xs", error ? "text-danger" : "text-faint")}>
          {note}
        </p>
      )}
    </div>
  );
}

export function TextInput({ className, ...rest }: ComponentProps<"input">) {
  return <input type="text" {...rest} className={classes("kit-field", className)} />;
}

export function TextArea({ className, ...rest }: ComponentProps<"textarea">) {
  return <textarea {...rest} className={classes("kit-field kit-text-area", className)} />;
}

interface SearchInputProps extends Omit<ComponentProps<"input">, "onChange" | "value"> {
  label: string;
  value: string;
  onChange(text: string): void;
  clearLabel?: string;
}

export function SearchInput(props: SearchInputProps) {
  const { label, value, onChange, clearLabel = "清空搜索", className, ...rest } = props;
  return (
    <div className={classes("relative flex items-center", className)}>
      <Search size={14} className="pointer-events-none absolute left-2.5 text-faint" />
      <TextInput
        placeholder={label}
        {...rest}
        type="search"
        aria-label={label}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        className="pr-8 pl-8 max-md:pr-11 [&::-webkit-search-cancel-button]:hidden"
      />
      {value && (
        <IconButton
          label={clearLabel}
          size="sm"
          className="absolute right-1 max-md:right-0"
          onClick={({ currentTarget }) => {
            onChange("");
            // The button goes away, and with it the focus would.
            currentTarget.parentElement?.querySelector("input")?.focus();
          }}
        >
          <X size={14} />
        </IconButton>
      )}
    </div>
  );
}
