import { type FormEvent, useState } from "react";
import { useAction } from "@/core/async";

/**
 * Sends a form once at a time. `send` reads the fields by name; the message of what it throws is shown, or
 * the given text when there is none. After a success the page is left as it is, busy:
 * the next one takes its place.
 */
export function useSubmission(send: (field: (name: string) => string) => Promise<void>, failure: string) {
  const { run, isBusy, error } = useAction(failure, { inline: true });
  const [isSent, setSent] = useState(false);
  const submitting = isBusy || isSent;

  async function onSubmit(event: FormEvent<HTMLFormElement>) {
    event.preventDefault();
    if (submitting) return;
    const fields = new FormData(event.currentTarget);
    await run(async () => {
      await send((name) => String(fields.get(name) ?? ""));
      setSent(true);
    });
  }

  return { submitting, error, onSubmit };
}

export type Submission = ReturnType<typeof useSubmission>;
