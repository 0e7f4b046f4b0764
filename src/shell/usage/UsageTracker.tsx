/*
 * Runs a usage tracker while a verified user is signed in and passes it the module of each route.
 * It takes user and token from the session itself.
 */
import { useEffect, useRef } from "react";
import { useLocation } from "react-router";
import { useAuth } from "@/core/session";
import { moduleForPath } from "./moduleForPath";
import { createUsageTracker, type UsageTracking } from "./tracker";

/** Records how the client is used, when the user wants that. Draws nothing. */
export function UsageTracker() {
  const { user, token, sessionVerified } = useAuth();
  // Undefined until the session is verified, which keeps the effect below from starting a tracker.
  const userId = sessionVerified ? user?.id : undefined;
  const module = moduleForPath(useLocation().pathname);
  const latestModule = useRef(module);
  latestModule.current = module;
  const tracker = useRef<UsageTracking>(undefined);

  useEffect(() => {
    if (userId === undefined) return;
    tracker.current = createUsageTracker({ userId, token, initialModule: latestModule.current });
    return tracker.current.stop;
  }, [userId, token]);

  // After a sign-out the ref still holds the stopped tracker, whose `setModule` returns at once.
  useEffect(() => tracker.current?.setModule(module), [module]);

  return null;
}
