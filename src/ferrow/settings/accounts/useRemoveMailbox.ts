import { type Query, useMutation, useQueryClient } from "@tanstack/react-query";
import { procedureOf, rpcClient, setActiveConnectionId, useRpc } from "../../core/rpc";
import type { MailAccountsContextValue } from "../../frame/accounts";

const isOfMailboxes = ({ queryKey }: Query) => /^(mail|labels|drafts)\./.test(procedureOf(queryKey));

export function useRemoveMailbox({ accounts, activeId }: MailAccountsContextValue) {
  const { connections } = useRpc();
  const queryClient = useQueryClient();

  /** The server would take its own first mailbox: only this browser knows the user's order. */
  async function handOver(removedId: string) {
    const next = accounts.find(({ id }) => id !== removedId);
    setActiveConnectionId(next?.id);
    // The mailbox is gone also when this fails; the server's choice then holds.
    if (next) await rpcClient.connections.setDefault.mutate({ connectionId: next.id }).catch(console.error);
    queryClient.setQueryData(connections.getDefault.queryKey(), next ?? null);
  }

  return useMutation({
    mutationKey: connections.delete.mutationKey(),
    async mutationFn(connectionId: string) {
      await rpcClient.connections.delete.mutate({ connectionId });
      await queryClient.cancelQueries({ predicate: isOfMailboxes });
      if (connectionId === activeId) await handOver(connectionId);
      queryClient.setQueryData(
        connections.list.queryKey(),
        (list) => list && { ...list, connections: list.connections.filter(({ id }) => id !== connectionId) },
      );
      // The list first: what shows the removed mailbox must be gone before the rest is asked for again.
      await queryClient.invalidateQueries(connections.pathFilter());
      queryClient.resetQueries({ predicate: isOfMailboxes });
    },
  }).mutateAsync;
}
