/*
 * Creates the mail store for the page, keeps it in step with the address and offers it to the
 * components below. The address is the source of the filters: a changed query reaches the store
 * through followAddress.
 */
import { type ReactNode, useLayoutEffect, useRef } from "react";
import { useLocation, useNavigate } from "react-router";
import { createStoreContext, useStartedStore } from "@/core/page-store";
import { useAuth } from "@/core/session";
import { useIsWide } from "@/core/ui";
import type { MailState } from "./page";
import { createMailStore, type MailStore } from "./store";

const {
  Context,
  useWhole: useMailStore,
  usePart: useMail,
} = createStoreContext<MailState, MailStore>("Not on the mail assistant's page");

export { useMail, useMailStore };

export function MailProvider({ children }: { children: ReactNode }) {
  const { search } = useLocation();
  const [navigate, isWide] = [useNavigate(), useIsWide()];
  const { user } = useAuth();
  // The store calls these long after the render that made it, so it goes through the ref and gets
  // the current ones.
  const latest = useRef({ navigate, isWide });
  // Without dependencies, so it runs after every render, and before followAddress below, which may
  // already need them.
  useLayoutEffect(() => {
    latest.current = { navigate, isWide };
  });

  const store = useStartedStore(({ toast }) =>
    createMailStore(
      {
        userId: user?.id,
        toast,
        navigate: (to, options) => latest.current.navigate(to, options),
        isWide: () => latest.current.isWide,
      },
      new URLSearchParams(search),
    ),
  );
  useLayoutEffect(() => store.followAddress(new URLSearchParams(search)), [store, search]);

  return <Context value={store}>{children}</Context>;
}
