import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { createKeptForm, type KeptFormOptions } from "@/core/saving/createKeptForm";
import { useAuth } from "@/core/session";
import { usePreparationStore } from "./PreparationProvider";

/**
 * `createKeptForm` for as long as an editor of this page is open. Before it is left the page asks, which knows of all
 * that is unsaved.
 */
export function useKeptEditor<Entity, Form extends object>(options: KeptFormOptions<Entity, Form>) {
  const page = usePreparationStore();
  const userId = useAuth().user?.id;
  const [form] = useState(() => createKeptForm(userId, options));
  const { start, change, keepOwn, takeTheirs, forgetEdits } = form;
  useEffect(start, [start]);
  useEffect(() => page.whenForgotten(forgetEdits), [page, forgetEdits]);
  return {
    ...useStore(form),
    change,
    keepOwn,
    takeTheirs,
    async save<Answer>(send: (form: Form, newest: Entity, key: string) => Promise<Answer>) {
      const answer = await form.save(send);
      forgetEdits();
      return answer;
    },
  };
}
