import { useQuery } from "@tanstack/react-query";
import type { EmailAlias } from "common/webmail";
import { HOUR } from "../core/data/ages";
import { useRpc } from "../core/rpc";

const NONE: EmailAlias[] = [];

/** The addresses from which a mailbox may send; none until they have arrived. */
export function useEmailAliases(connectionId: string | undefined) {
  const options = { staleTime: HOUR, enabled: connectionId !== undefined };
  const query = useQuery(useRpc().mail.getEmailAliases.queryOptions({ connectionId }, options));
  return { data: query.data ?? NONE, isPending: query.isPending };
}
