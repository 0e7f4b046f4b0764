import { createContext, type ReactNode, use, useEffect, useState } from "react";
import { useStore } from "zustand";
import { type AgentStoreState, createAgentStore } from "./createAgentStore";

const Context = createContext<ReturnType<typeof createAgentStore> | null>(null);

export function AgentStoreProvider({ children }: { children: ReactNode }) {
  const [store] = useState(() => createAgentStore());
  useEffect(() => {
    void store.refresh();
    return store.close;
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
