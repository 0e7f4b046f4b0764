/*
 * Gives the views below it one query client per user, filled before they first draw and backed by
 * a stored copy. The session and the early answers go into the client first; the persistence
 * provider then restores and saves around them, and the RPC provider shares the same client.
 */
import { PersistQueryClientProvider } from "@tanstack/react-query-persist-client";
import type { MailSession } from "common/webmail";
import { type ReactNode, useMemo } from "react";
import { RpcProvider, rpcClient } from ".";
import { CACHE_AGE_MS, getQueryClient } from "./query-client";
import { seedCache } from "./seedCache";
import { SESSION_KEY } from "./session";
import { createPersister, shouldPersistQuery } from "./stored-cache";

/** Raise it when a stored answer changes its form. */
const BUSTER = "2";

interface QueryProviderProps {
  /** Names the user, not a mailbox. */
  connectionId: string;
  initialSession: MailSession;
  children: ReactNode;
}

export function QueryProvider({ connectionId, initialSession, children }: QueryProviderProps) {
  const [client, persistOptions] = useMemo(() => {
    const client = getQueryClient(connectionId);
    client.setQueryData(SESSION_KEY, initialSession);
    seedCache(client);
    // A mutation may hold a mailbox's password.
    const dehydrateOptions = {
      shouldDehydrateQuery: shouldPersistQuery,
      shouldDehydrateMutation: () => false,
    };
    // The session's key seals the copy, so a new session object needs a new persister. The client
    // stays the same while `connectionId` does.
    const persister = createPersister(connectionId, initialSession.storageKey);
    return [client, { persister, buster: BUSTER, maxAge: CACHE_AGE_MS, dehydrateOptions }] as const;
  }, [connectionId, initialSession]);

  return (
    <PersistQueryClientProvider client={client} persistOptions={persistOptions}>
      <RpcProvider trpcClient={rpcClient} queryClient={client}>
        {children}
      </RpcProvider>
    </PersistQueryClientProvider>
  );
}
