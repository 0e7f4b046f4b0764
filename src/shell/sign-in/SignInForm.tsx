/*
 * Gives the sign-in pages their common form: fields, error notice and submit button, all driven by
 * one `Submission`. The page passes the same submission to the form and to each field, so that the
 * fields can point to the notice when there is an error.
 */
import { CircleAlert } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { Button, Field, Notice, TextInput } from "@/core/ui";
import type { Submission } from "./useSubmission";

/**
 * A fixed id, so the document can hold one such form at a time.
 */
const ERROR_ID = "sign-in-error";

interface SignInFormProps {
  submission: Submission;
  children: ReactNode;
  button: string;
  busyButton: string;
  icon?: ReactNode;
}

export function SignInForm({ submission, children, button, busyButton, icon }: SignInFormProps) {
  const { submitting, error, onSubmit } = submission;
  // The fieldset locks fields and button together. Disabled fields are left out of form data, so
  // `onSubmit` has to read them before it turns busy.
  return (
    <form autoComplete="on" onSubmit={onSubmit}>
      <fieldset disabled={submitting} className="flex min-w-0 flex-col gap-4">
        {children}
        {error && (
          <Notice id={ERROR_ID} tone="danger" aria-live="polite" icon={<CircleAlert size={16} />}>
            {error}
          </Notice>
        )}
        <Button type="submit" kind="primary" size="lg" busy={submitting} icon={icon}>
          {submitting ? busyButton : button}
        </Button>
      </fieldset>
    </form>
  );
}

interface TextFieldProps extends ComponentProps<typeof TextInput> {
  label: string;
  submission: Submission;
  /** Marks the label of a field that must be filled in. */
  starred?: boolean;
}

export function TextField({ label, submission, starred, ...input }: TextFieldProps) {
  const name = (
    <>
      {label}
      {starred && <span className="ml-0.5 text-danger">*</span>}
    </>
  );
  // What stands before the spread can be overridden by the caller; the description and the class
  // after it cannot.
  return (
    <Field label={name}>
      {({ id }) => (
        <TextInput
          id={id}
          autoCapitalize="none"
          spellCheck={false}
          {...input}
          aria-describedby={submission.error ? ERROR_ID : undefined}
          className="h-10"
        />
      )}
    </Field>
  );
}
