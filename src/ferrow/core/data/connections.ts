import { useQuery } from "@tanstack/react-query";
import { useEffect } from "react";
import { setActiveConnectionId, useRpc } from "../rpc";

export const useConnections = () => useQuery(useRpc().connections.list.queryOptions());

/** The mailbox that the views of one account show. Calls name it in their header. */
export function useDefaultConnection() {
  const options = { staleTime: 30_000, refetchOnWindowFocus: true };
  const query = useQuery(useRpc().connections.getDefault.queryOptions(undefined, options));
  const id = query.data?.id;
  useEffect(() => setActiveConnectionId(id), [id]);
  return query;
}
