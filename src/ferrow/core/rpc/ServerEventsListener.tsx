import { useQueryClient } from "@tanstack/react-query";
import { useEffect } from "react";
import { createThrottle } from "../createThrottle";
import { API, procedureOf } from ".";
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
    let mayHaveMissed = false;
    // A browser allows six connections for all its tabs, so one that is out of sight lets go of its own.
    function listen() {
      events?.close();
      if (document.hidden) {
        mayHaveMissed = true;
        return;
      }
      const stream = new EventSource(`${API}/events`, { withCredentials: true });
      stream.onmessage = refresh.trigger;
      stream.onopen = () => mayHaveMissed && refresh.trigger();
      stream.onerror = () => {
        mayHaveMissed = true;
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
