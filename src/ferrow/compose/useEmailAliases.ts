import { useQuery } from "@tanstack/react-query";
import type { EmailAlias } from "common/webmail";
import { HOUR } from "../core/data/ages";
import { useRpc } from "../core/rpc";

const NONE: EmailAlias[] = [];

/** The addresses from which the active mailbox may send; none until they have arrived. */
export function useEmailAliases() {
  const query = useQuery(useRpc().mail.getEmailAliases.queryOptions(undefined, { staleTime: HOUR }));
  return { data: query.data ?? NONE, isPending: query.isPending };
}
