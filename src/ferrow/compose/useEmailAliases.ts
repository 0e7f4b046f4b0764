import { useQueries, useQuery } from "@tanstack/react-query";
import type { EmailAlias } from "common/webmail";
import { HOUR } from "../core/data/ages";
import { useConnections } from "../core/data/connections";
import { useRpc } from "../core/rpc";

const NONE: EmailAlias[] = [];

function useAliasesOptions() {
  const rpc = useRpc();
  return (connectionId: string | undefined) =>
    rpc.mail.getEmailAliases.queryOptions(
      { connectionId },
      { staleTime: HOUR, enabled: connectionId !== undefined },
    );
}

/** The addresses from which a mailbox may send; none until they have arrived. */
export function useEmailAliases(connectionId: string | undefined) {
  const query = useQuery(useAliasesOptions()(connectionId));
  return { data: query.data ?? NONE, isPending: query.isPending };
}

/** An address with the mailbox that sends from it. */
export interface Sender extends EmailAlias {
  connectionId: string;
}

/** All addresses from which the user can send, in the order of the mailboxes. */
export function useSenders(): Sender[] {
  const connections = useConnections().data?.connections ?? [];
  const answers = useQueries({ queries: connections.map(({ id }) => id).map(useAliasesOptions()) });
  return connections.flatMap(({ id }, index) =>
    (answers[index]?.data ?? NONE).map((alias) => ({ ...alias, connectionId: id })),
  );
}
