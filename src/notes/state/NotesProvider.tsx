import type { User } from "common/account";
import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { useSearchParams } from "react-router";
import { useStore } from "zustand";
import { getAuthToken } from "@/core/api";
import { useAuth } from "@/core/session";
import { useIsMobile, useToast } from "@/core/ui";
import type { NotesState } from "./state";
import { createNotesStore, type NotesStore } from "./store";

const Context = createContext<NotesStore | null>(null);

/** The store with all its operations. It stays the same while the page is mounted. */
export function useNotesStore(): NotesStore {
  const store = useContext(Context);
  if (!store) throw new Error("useNotesStore must be used on the quick-notes page");
  return store;
}

/** A part of the page's state. The component is drawn again only when that part changes. */
export const useNotes = <Part,>(select: (state: NotesState) => Part): Part =>
  useStore(useNotesStore(), select);

/** The state of the quick-notes page for one signed-in user: give it the user's id as key. */
export function NotesProvider({ user, children }: { user: User; children: ReactNode }) {
  const { token } = useAuth();
  const toast = useToast();
  const isPhone = useIsMobile();
  const latest = useRef({ token, isPhone });
  useLayoutEffect(() => {
    latest.current = { token, isPhone };
  });

  const [store] = useState(() =>
    createNotesStore({
      userId: user.id,
      toast,
      isPhone: () => latest.current.isPhone,
      isSignedIn: () => getAuthToken() === latest.current.token,
    }),
  );
  useEffect(() => store.start(), [store]);

  const [query] = useSearchParams();
  const linked = query.get("note");
  useEffect(() => store.followNoteLink(linked), [store, linked]);

  return <Context value={store}>{children}</Context>;
}
