import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { useAuth } from "../session";
import { createKeptForm, type KeptFormOptions, type Send } from "./createKeptForm";
import { useFormGuard } from "./leaving";

/**
 * `createKeptForm` for as long as a component is shown, with the questions of `useFormGuard`. Another record needs
 * another `key` of the component. Show `ChangedElsewhere` above the buttons.
 */
export function useKeptForm<Entity, Form extends object>({
  question,
  ...options
}: KeptFormOptions<Entity, Form> & { question: string }) {
  const userId = useAuth().user?.id;
  const [{ start, save, ...form }] = useState(() => createKeptForm(userId, options));
  useEffect(start, [start]);
  const state = useStore(form);
  const guard = useFormGuard(state.isEdited, question, form.forgetEdits);
  return {
    ...state,
    change: form.change,
    keepOwn: form.keepOwn,
    takeTheirs: form.takeTheirs,
    mayClose: guard.mayClose,
    /** Nobody is asked any more: the form is stored, or its record deleted. */
    forget: guard.forget,
    async save<Answer>(send: Send<Entity, Form, Answer>, make?: Send<Entity, Form, Answer>) {
      const answer = await save(send, make);
      guard.forget();
      return answer;
    },
  };
}
