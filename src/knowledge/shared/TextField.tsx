import { type ReactNode, Suspense, useState } from "react";
import { Field, LoadingState, later, TextArea } from "@/core/ui";

const LongTextEditor = later(() => import("./LongTextEditor"));

/** From here on a text area, which lays out its whole text at every key, falls behind the typing. */
const LONG = 20_000;

/** What stands in the field: a string, or where that is long something that `String` makes one of. */
export type TypedText = string | { toString(): string };

export const isBlank = (text: TypedText) => typeof text === "string" && !text.trim();

export interface TextFieldProps {
  label: string;
  hint?: ReactNode;
  rows: number;
  /** The text at the beginning; from then on the field keeps its own. */
  start: string;
  /** As the fieldset around it. */
  disabled: boolean;
  autoFocus?: boolean;
  onChange(text: TypedText): void;
}

/** A required text of any length. */
export function TextField(props: TextFieldProps) {
  const { label, hint, rows, start, autoFocus, onChange } = props;
  const [isLong] = useState(start.length > LONG);
  return (
    <Field label={label} hint={hint}>
      {(ids) =>
        isLong ? (
          <Suspense fallback={<LoadingState />}>
            <LongTextEditor {...props} />
          </Suspense>
        ) : (
          <TextArea
            {...ids}
            required
            autoFocus={autoFocus}
            rows={rows}
            defaultValue={start}
            onChange={({ target }) => onChange(target.value)}
          />
        )
      }
    </Field>
  );
}
