import { hashKey, type Query, QueryCache, QueryClient } from "@tanstack/react-query";
import { INVALID_CONNECTION, SCOPES_MISSING } from "common/webmail";
import { toast } from "sonner";
import { procedureOf, setActiveConnectionId } from ".";

/** How long a stored cache is good. What nobody shows is kept as long, or it would not be stored. */
export const CACHE_AGE_MS = 24 * 3600_000;

function askToReconnect() {
  toast.error("邮箱连接已失效，请重新连接", {
    id: "reconnect",
    action: { label: "管理邮箱连接", onClick: () => location.assign("/ferrow/settings/connections") },
  });
}

let leaving = false;

/** The mailbox was removed, here or elsewhere. No alarm: the views go on with the one that the server names next. */
async function leaveGoneMailbox(queryClient: QueryClient) {
  if (leaving) return;
  leaving = true;
  const isOf = (procedures: RegExp) => ({
    predicate: ({ queryKey }: Query) => procedures.test(procedureOf(queryKey)),
  });
  setActiveConnectionId(null);
  await queryClient.invalidateQueries(isOf(/^connections\./));
  await queryClient.resetQueries(isOf(/^(mail|labels|drafts)\./)).catch(() => {});
  leaving = false;
}

export function makeQueryClient(connectionId: string) {
  const client: QueryClient = new QueryClient({
    queryCache: new QueryCache({
      onError({ message }, { meta }) {
        if (meta?.noGlobalError === true) return;
        if (typeof meta?.customError === "string") console.error(meta.customError);
        else if (message === SCOPES_MISSING) askToReconnect();
        else if (message.includes(INVALID_CONNECTION)) void leaveGoneMailbox(client);
        else console.error(message || "Something went wrong");
      },
    }),
    defaultOptions: {
      queries: {
        retry: false,
        refetchOnWindowFocus: false,
        // The server may be on this machine, and a paused call would look like one that never ends.
        networkMode: "always",
        refetchOnReconnect: true,
        gcTime: CACHE_AGE_MS,
        queryKeyHashFn: (key) => hashKey([{ connectionId }, ...key]),
      },
      mutations: { networkMode: "always", onError: ({ message }) => console.error(message) },
    },
  });
  return client;
}

let kept: { connectionId: string; client: QueryClient } | undefined;

export function getQueryClient(connectionId: string) {
  if (kept?.connectionId !== connectionId) kept = { connectionId, client: makeQueryClient(connectionId) };
  return kept.client;
}
