import { useQueryClient } from "@tanstack/react-query";
import type { MailSession } from "common/webmail";
import { useEffect } from "react";
import { createThrottle } from "../createThrottle";
import { API, procedureOf } from ".";
import { dropEarlyAnswers } from "./early-answers";
import { isThreadList, refreshLists } from "./refreshLists";
import { loadSession, SESSION_KEY } from "./session";

const REFRESHED = /^((mail|labels|drafts|connections|notes|settings)\.|brain\.getPrompts$)/;

/** Marks mail and settings stale whenever the server reports a change. */
export function ServerEventsListener() {
  const queryClient = useQueryClient();
  useEffect(() => {
    const life = new AbortController();
    const refresh = createThrottle(() => {
      // Until a removal has ended, views would ask for the mailbox that is gone and take it for disconnected.
      if (queryClient.isMutating({ mutationKey: [["connections", "delete"]] })) {
        refresh.trigger();
        return;
      }
      refreshLists(queryClient);
      queryClient.invalidateQueries({
        predicate: (query) => REFRESHED.test(procedureOf(query.queryKey)) && !isThreadList(query),
      });
    }, 1000);
    let events: EventSource | undefined;
    let known = queryClient.getQueryData<MailSession>(SESSION_KEY)?.changes;
    // A browser allows six connections for all its tabs, so one that is out of sight lets go of its own.
    function listen() {
      events?.close();
      if (document.hidden) return;
      // It begins with what has changed since, so that nothing is missed while there is no stream.
      const stream = new EventSource(`${API}/events?after=${known}`, { withCredentials: true });
      stream.onmessage = ({ data }) => {
        known = JSON.parse(data).sequence;
        dropEarlyAnswers();
        refresh.trigger();
      };
      stream.onerror = () => {
        // The browser gives a stream up only when it was refused.
        if (stream.readyState !== EventSource.CLOSED) return;
        loadSession().then(({ data }) => queryClient.setQueryData(SESSION_KEY, data), console.error);
      };
      events = stream;
    }
    listen();
    document.addEventListener("visibilitychange", listen, life);
    window.addEventListener("focus", () => document.hidden || refresh.trigger(), life);
    return () => {
      life.abort();
      refresh.cancel();
      events?.close();
    };
  }, [queryClient]);
  return null;
}
