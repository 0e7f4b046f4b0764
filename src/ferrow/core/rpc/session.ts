import { useQuery } from "@tanstack/react-query";
import type { MailSession } from "common/webmail";
import { API, rpcFetch, tellHost } from "./transport";

export const SESSION_KEY = ["ferrow-session"];

export async function loadSession(): Promise<{ data: MailSession }> {
  const response = await rpcFetch(`${API}/session`);
  const answer = await response.json();
  if (!response.ok) throw new Error(answer.error.json.message);
  if (!answer.data.user) tellHost({ type: "mail.reconnect" });
  return answer;
}

/** A lost session shows in the procedures' answers; this asks again only when it is told to. */
export const useSession = () =>
  useQuery({
    queryKey: SESSION_KEY,
    queryFn: async () => (await loadSession()).data,
    staleTime: Number.POSITIVE_INFINITY,
  });
