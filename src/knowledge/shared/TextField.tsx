import { type ClipboardEvent, type ReactNode, Suspense, useLayoutEffect, useRef, useState } from "react";
import { Field, LoadingState, later, TextArea } from "@/core/ui";
import { LONG_TEXT } from "./createHandover";

/** A text area lays out its whole text at every key, and falls behind the typing where that is long. */
const LongTextEditor = later(() => import("./LongTextEditor"));

export interface TextFieldProps {
  label: string;
  hint?: ReactNode;
  rows: number;
  value: string;
  /** As the fieldset around it. */
  disabled: boolean;
  autoFocus?: boolean;
  /** Gets a long text when the typing pauses, and when the field loses the focus. */
  onChange(text: string): void;
}

export interface LongTextProps extends TextFieldProps {
  /** Where somebody was writing who goes on here. */
  caret?: number;
}

/** A required text of any length. */
export function TextField(props: TextFieldProps) {
  const { label, hint, rows, value, autoFocus, onChange } = props;
  const [isLong, setLong] = useState(value.length > LONG_TEXT);
  const [caret, setCaret] = useState<number>();
  const typed = useRef(value);
  useLayoutEffect(() => {
    // Not under the hands of somebody who types: only where another text takes the place of theirs.
    if (value !== typed.current && value.length > LONG_TEXT) setLong(true);
  }, [value]);

  /** A text area takes seconds for a long text. */
  function paste(event: ClipboardEvent<HTMLTextAreaElement>) {
    const pasted = event.clipboardData.getData("text/plain").replace(/\r\n?/g, "\n");
    if (pasted.length <= LONG_TEXT) return;
    event.preventDefault();
    const { selectionStart, selectionEnd } = event.currentTarget;
    setCaret(selectionStart + pasted.length);
    onChange(value.slice(0, selectionStart) + pasted + value.slice(selectionEnd));
  }

  return (
    <Field label={label} hint={hint}>
      {(ids) =>
        isLong ? (
          <Suspense fallback={<LoadingState />}>
            <LongTextEditor {...props} caret={caret} />
          </Suspense>
        ) : (
          <TextArea
            {...ids}
            required
            autoFocus={autoFocus}
            rows={rows}
            value={value}
            onPaste={paste}
            onChange={({ target }) => {
              typed.current = target.value;
              onChange(target.value);
            }}
          />
        )
      }
    </Field>
  );
}
