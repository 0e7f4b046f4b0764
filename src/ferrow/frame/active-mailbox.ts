import { type QueryKey, useQueryClient } from "@tanstack/react-query";
import { useCallback } from "react";
import { procedureOf, rpcClient, setActiveConnectionId, useRpc } from "../core/rpc";

const SHARED = /^(connections|settings|templates)\.|^(mail\.listUnifiedInbox|labels\.byAccount)$/;

/** Whether a query depends on the active mailbox without naming it in its key. */
export function isAccountScopedQuery({ queryKey }: { queryKey: QueryKey }) {
  const procedure = procedureOf(queryKey);
  if (!procedure || SHARED.test(procedure)) return false;
  const details = queryKey[1] as { input?: { connectionId?: string } } | undefined;
  return !(procedure === "mail.listThreads" && details?.input?.connectionId);
}

/**
 * Makes a mailbox the active one, and rejects when the server refuses. It does not wait for the views to load again.
 * Close the open thread before, and open the next one afterwards.
 */
export function useActivateMailbox() {
  const rpc = useRpc();
  const queryClient = useQueryClient();
  return useCallback(
    async (connectionId: string) => {
      const scoped = { predicate: isAccountScopedQuery };
      const defaultKey = rpc.connections.getDefault.queryKey();
      if (queryClient.getQueryData(defaultKey)?.id === connectionId) return;

      await rpcClient.connections.setDefault.mutate({ connectionId });
      // Answers that are still on their way speak of the mailbox that is left.
      await Promise.all([
        queryClient.cancelQueries(scoped),
        queryClient.cancelQueries({ queryKey: defaultKey }),
      ]);
      setActiveConnectionId(connectionId);
      const list = queryClient.getQueryData(rpc.connections.list.queryKey());
      const account = list?.connections.find(({ id }) => id === connectionId);
      if (account) queryClient.setQueryData(defaultKey, account);
      else await queryClient.refetchQueries({ queryKey: defaultKey });
      queryClient.resetQueries(scoped);
    },
    [rpc, queryClient],
  );
}
