import { useSyncExternalStore } from "react";
import { useLocation } from "react-router";
import { useAuth } from "@/core/session";
import { unasked } from "@/core/ui";
import { createStoredQueue } from "../state/stored-queue";

const Sender = unasked(() => import("./OfflineSender"));

function followNetwork(look: () => void) {
  const events = ["online", "offline", "focus"];
  for (const event of events) window.addEventListener(event, look);
  return () => {
    for (const event of events) window.removeEventListener(event, look);
  };
}

/** Changes made without a network leave from whichever page is open. */
export function OfflineTasks() {
  const { user, token } = useAuth();
  const { pathname } = useLocation();
  // The task page sends them itself, and shows what becomes of them.
  const userId = token && pathname !== "/todos" ? user?.id : undefined;
  const isWaiting = useSyncExternalStore(
    followNetwork,
    () => userId !== undefined && navigator.onLine && createStoredQueue(userId).read().length > 0,
  );
  return isWaiting && userId !== undefined && <Sender key={userId} userId={userId} />;
}
