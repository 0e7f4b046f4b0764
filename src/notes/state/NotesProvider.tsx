/*
 * Creates the page's store for one user, shares it through context, and passes the `note`
 * parameter of the address on to it.
 */
import type { User } from "common/account";
import { type ReactNode, useEffect } from "react";
import { useSearchParams } from "react-router";
import { createStoreContext, useStartedStore } from "@/core/page-store";
import type { NotesState } from "./state";
import { createNotesStore, type NotesStore } from "./store";

const { Context, useWhole, usePart } = createStoreContext<NotesState, NotesStore>(
  "Not on the quick-notes page",
);

export { usePart as useNotes, useWhole as useNotesStore };

/** The state of the quick-notes page for one signed-in user: give it the user's id as key. */
export function NotesProvider({ user, children }: { user: User; children: ReactNode }) {
  const store = useStartedStore((around) => createNotesStore({ ...around, userId: user.id }));

  const [query] = useSearchParams();
  const linked = query.get("note");
  // Runs after mounting and again when the linked id changes. Without the parameter the store is
  // told null.
  useEffect(() => store.followNoteLink(linked), [store, linked]);

  return <Context value={store}>{children}</Context>;
}
