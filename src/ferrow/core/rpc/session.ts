import { useQuery } from "@tanstack/react-query";
import { parseJson } from "common/json";
import type { MailSession } from "common/webmail";
import { takeArrivedAnswers } from "./early-answers";
import { API, rpcFetch, tellHost } from "./transport";

export const SESSION_KEY = ["ferrow-session"];

export async function loadSession(): Promise<{ data: MailSession }> {
  const response = await rpcFetch(`${API}/session`);
  const answer = await response.json();
  if (!response.ok) throw new Error(answer.error.json.message);
  if (!answer.data.user) tellHost({ type: "mail.reconnect" });
  return answer;
}

/** What the host page has asked for, when it is there. One without a user is asked for again, which tells the host. */
export function arrivedSession(): MailSession | undefined {
  const [answer] = takeArrivedAnswers(`${API}/session`);
  const session = parseJson(answer?.text) as { data: MailSession } | null;
  return session?.data.user ? session.data : undefined;
}

/** A lost session shows in the procedures' answers; this asks again only when it is told to. */
export const useSession = () =>
  useQuery({
    queryKey: SESSION_KEY,
    queryFn: async () => (await loadSession()).data,
    staleTime: Number.POSITIVE_INFINITY,
  });
