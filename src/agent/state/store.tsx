import { createContext, type ReactNode, use, useEffect, useState } from "react";
import { useStore } from "zustand";
import { useAuth } from "@/core/session";
import { createDrafts, messagesUnderWay } from "../composer/createDrafts";
import { type AgentStoreState, createAgentStore } from "./createAgentStore";

type AgentStore = ReturnType<typeof createAgentStore> & { draftOf: ReturnType<typeof createDrafts> };

const Context = createContext<AgentStore | null>(null);

export function AgentStoreProvider({ children }: { children: ReactNode }) {
  const { user } = useAuth();
  const [store] = useState(() => ({ ...createAgentStore(), draftOf: createDrafts(user?.id) }));
  useEffect(() => {
    let isShown = true;
    void store.refresh();
    // A message of the last visit may arrive after the conversations were read.
    void messagesUnderWay()?.then(() => void (isShown && store.refresh()));
    const life = new AbortController();
    for (const event of ["focus", "online"]) window.addEventListener(event, store.catchUp, life);
    document.addEventListener("visibilitychange", store.catchUp, life);
    return () => {
      life.abort();
      isShown = false;
      store.close();
    };
  }, [store]);
  return <Context value={store}>{children}</Context>;
}

/** The operations. Reading them redraws nothing; `useAgentState` subscribes to a piece of the state. */
export function useAgentStore() {
  const store = use(Context);
  if (!store) throw new Error("useAgentStore 必须在 AgentStoreProvider 内使用");
  return store;
}

export const useAgentState = <Piece,>(pick: (state: AgentStoreState) => Piece) =>
  useStore(useAgentStore().state, pick);
