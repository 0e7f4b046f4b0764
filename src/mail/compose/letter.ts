import { isRecord } from "common/json";
import { createKeptForm } from "@/core/saving/createKeptForm";
import { localStore, TYPED } from "@/core/storage";

export interface Letter {
  to: string;
  cc: string;
  subject: string;
  body: string;
  /** The mailbox that it is written from. */
  accountId: number | null;
}

const NO_LETTER: Letter = { to: "", cc: "", subject: "", body: "", accountId: null };

/** What was written and not sent waits for the next time that the dialog opens, also while the page is left. */
export function createLetter(userId: number | undefined) {
  const form = createKeptForm(userId, {
    place: "mail-letter",
    record: NO_LETTER,
    formOf: (letter) => letter,
  });
  // Where it lay up to 13.28.
  const formerKey = `${TYPED}${userId}:mail-letter`;
  const former = localStore.readJson(formerKey, isRecord);
  if (former) form.change(former);
  localStore.remove(formerKey);
  return {
    ...form,
    /** It has gone, and what stands here now is another. */
    beginAnother() {
      form.forgetEdits();
      form.change({});
    },
    clear() {
      form.forgetEdits();
      form.change(NO_LETTER);
    },
  };
}

export type KeptLetter = ReturnType<typeof createLetter>;
