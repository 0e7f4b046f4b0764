/*
 * Tells the user how to reach the assistant by message and lists the senders linked to the
 * account, each active one with a button to disconnect it. A status query feeds the section, and a
 * disconnect fetches that status again, so the list shown is the server's and is not patched here.
 */
import { useMutation, useQuery } from "@tanstack/react-query";
import type { AssistantStatus } from "common/webmail";
import { Button } from "../../core/kit/Button";
import { API, tellHost, withUser } from "../../core/rpc";
import { useSession } from "../../core/rpc/session";
import { Description } from "../settings-card";

/**
 * `fetch` resolves also for a 404 or 500, so a bad status is turned into a throw here; without it
 * the query and the mutation would take the error body for a result.
 */
async function assistantFetch(path: string, method = "GET") {
  const headers = withUser({ "Content-Type": "application/json" });
  const response = await fetch(`${API}/assistant${path}`, { method, headers });
  // The host is told first, but the request still fails below, so the caller sees an error too.
  if (response.status === 401) tellHost({ type: "mail.reconnect" });
  // Read before the status is checked, because the error text is in the body. A reply must
  // therefore be JSON, also one to a DELETE.
  const body = await response.json();
  if (!response.ok) throw new Error(body.error || "Assistant request failed");
  return body;
}

/** Shows only where the server has a messaging line for the assistant. */
export function AssistantChannelsSection() {
  const userId = useSession().data?.user?.id;
  // The user's id is part of the key, so one account's senders are not shown from the cache to
  // another. Nothing is asked until the session has given an id.
  const { data, refetch } = useQuery<AssistantStatus>({
    queryKey: ["assistant-channels", userId],
    queryFn: () => assistantFetch("/status"),
    enabled: Boolean(userId),
  });
  const unlink = useMutation({
    mutationFn: (id: string) => assistantFetch(`/identities/${encodeURIComponent(id)}`, "DELETE"),
    // The promise is handed back, so the mutation stays pending and the buttons stay disabled
    // until the new list is there.
    onSuccess: () => refetch(),
  });
  // Also covers a status that is still loading or has failed: the section is then left out without
  // a message.
  if (!data?.line) return null;

  return (
    <section aria-labelledby="assistant-channels-title" className="space-y-2 border-line border-t pt-5">
      <h3 id="assistant-channels-title" className="font-medium">
        Text your account assistant
      </h3>
      <Description>
        Send an iMessage to{" "}
        <a href={`sms:${data.line}`} className="text-accent underline">
          {data.line}
        </a>
        , then follow the Ferrow login link to connect your account.
      </Description>
      {data.identities.map(({ id, sender, active }) => (
        <div key={id} className="flex min-h-11 items-center justify-between gap-3">
          {sender} · {active ? "Connected" : "Disconnected"}
          {active && (
            <Button
              variant="outline"
              className="h-11"
              disabled={unlink.isPending}
              onClick={() => unlink.mutate(id)}
            >
              Disconnect
            </Button>
          )}
        </div>
      ))}
      {unlink.error && (
        <p role="alert" className="text-danger text-sm">
          {unlink.error.message}
        </p>
      )}
    </section>
  );
}
