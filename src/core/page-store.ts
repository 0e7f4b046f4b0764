// biome-ignore-all lint/correctness/noComponentHookFactories: each page calls the factory once, at the top of a module
import { createContext, use, useEffect, useLayoutEffect, useRef, useState } from "react";
import { type StoreApi, useStore } from "zustand";
import { getAuthToken } from "./api";
import { storedUser, useAuth } from "./session";
import { type ToastContext, useIsMobile, useToast } from "./ui";

/** How the pieces of a page reach its store. `misuse` is the error for one that stands outside the page. */
export function createStoreContext<
  State,
  Store extends Pick<StoreApi<State>, "getState" | "getInitialState" | "subscribe">,
>(misuse: string) {
  const Context = createContext<Store | null>(null);

  /** The store with all its operations. It stays the same while the page is mounted. */
  function useWhole(): Store {
    const store = use(Context);
    if (!store) throw new Error(misuse);
    return store;
  }

  /** A part of the state. The component is drawn again only when that part changes. */
  const usePart = <Part>(select: (state: State) => Part): Part =>
    useStore(useWhole(), select as (state: unknown) => Part);

  return { Context, useWhole, usePart };
}

interface Surroundings {
  toast: ToastContext;
  isPhone(): boolean;
  /** False once another account has signed in: nothing may be sent in its name. */
  isSignedIn(): boolean;
}

/** Makes a page's store once, and keeps it running while the page is mounted. */
export function useStartedStore<Store extends { start(): () => void; sendUnsaved?(): void }>(
  create: (around: Surroundings) => Store,
) {
  const { token, user } = useAuth();
  const toast = useToast();
  const isPhone = useIsMobile();
  const latest = useRef({ token, user, isPhone });
  useLayoutEffect(() => {
    latest.current = { token, user, isPhone };
  });
  const [store] = useState(() =>
    create({
      toast,
      isPhone: () => latest.current.isPhone,
      isSignedIn() {
        const { token, user } = latest.current;
        // With a new password the token changes before this page hears of it.
        return getAuthToken() === token || (user !== null && storedUser()?.id === user.id);
      },
    }),
  );
  useEffect(() => store.start(), [store]);
  // Whoever has signed in again over the page has text that the ended session could not store.
  useEffect(() => {
    if (token) store.sendUnsaved?.();
  }, [store, token]);
  return store;
}
