import { useState } from "react";
import { useConnections, useDefaultConnection } from "../core/data/connections";
import { useEmailAliases } from "./useEmailAliases";

/**
 * The mailbox of a message: that of its draft or of the answered mail, else the one that was active when it began.
 * Another window may make another one the active one meanwhile.
 */
export function useSendingMailbox(givenId?: string) {
  const active = useDefaultConnection().data;
  const [id, setId] = useState(givenId ?? active?.id);
  if (!id && active) setId(active.id);
  const listed = useConnections().data?.connections.find((connection) => connection.id === id);
  const connection = active && active.id === id ? active : listed;
  return { connectionId: id, connection, aliases: useEmailAliases(id).data, sendFrom: setId };
}
