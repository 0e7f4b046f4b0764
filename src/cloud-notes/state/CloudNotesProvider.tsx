import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { useStore } from "zustand";
import { getAuthToken } from "@/core/api";
import { useAuth } from "@/core/session";
import { useIsMobile, useToast } from "@/core/ui";
import type { CloudNotesState } from "./state";
import { type CloudNotesStore, createCloudNotesStore } from "./store";

const Context = createContext<CloudNotesStore | null>(null);

/** The store with all its operations. It stays the same while the page is mounted. */
export function useCloudNotesStore(): CloudNotesStore {
  const store = useContext(Context);
  if (!store) throw new Error("useCloudNotesStore must be used on the cloud-notes page");
  return store;
}

/** A part of the page's state. The component is drawn again only when that part changes. */
export const useCloudNotes = <Part,>(select: (state: CloudNotesState) => Part): Part =>
  useStore(useCloudNotesStore(), select);

/** The state of the cloud-notes page for one signed-in user: give it the user's id as key. */
export function CloudNotesProvider({ children }: { children: ReactNode }) {
  const { token } = useAuth();
  const toast = useToast();
  const isPhone = useIsMobile();
  const latest = useRef({ token, isPhone });
  useLayoutEffect(() => {
    latest.current = { token, isPhone };
  });

  const [store] = useState(() =>
    createCloudNotesStore({
      toast,
      isPhone: () => latest.current.isPhone,
      isSignedIn: () => getAuthToken() === latest.current.token,
    }),
  );
  useEffect(() => store.start(), [store]);
  return <Context value={store}>{children}</Context>;
}
