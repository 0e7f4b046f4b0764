import { type ComponentType, useEffect, useState } from "react";
import { useAuth } from "@/core/session";

/** The cards' code leaves the network to the first page, and tries again when it does not come. */
const FETCH_AFTER_MS = 1500;
const RETRY_AFTER_MS = 60_000;

export function Reminders() {
  const userId = useAuth().user?.id;
  const isSignedIn = userId !== undefined;
  const [Stack, setStack] = useState<ComponentType<{ userId: number }>>();

  useEffect(() => {
    if (!isSignedIn) return;
    const fetchStack = () =>
      import("./ReminderStack").then(
        (module) => setStack(() => module.default),
        () => {
          timer = setTimeout(fetchStack, RETRY_AFTER_MS);
        },
      );
    let timer = setTimeout(fetchStack, FETCH_AFTER_MS);
    return () => clearTimeout(timer);
  }, [isSignedIn]);

  return isSignedIn && Stack && <Stack userId={userId} />;
}
