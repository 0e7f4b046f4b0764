/*
 * Runs a usage tracker for the given user and token while mounted, and tells it which module the
 * current route belongs to. A new user or token stops the old tracker and starts another.
 */
import { useEffect, useRef } from "react";
import { useLocation } from "react-router";
import { moduleForPath } from "./moduleForPath";
import { createUsageTracker, type UsageTracking } from "./tracker";

export default function Tracking({ userId, token }: { userId: number; token: string | null }) {
  const module = moduleForPath(useLocation().pathname);
  const latestModule = useRef(module);
  latestModule.current = module;
  const tracker = useRef<UsageTracking>(undefined);

  useEffect(() => {
    // Read from the ref, so that a change of page does not restart the tracker.
    const started = createUsageTracker({ userId, token, initialModule: latestModule.current });
    tracker.current = started;
    return started.stop;
  }, [userId, token]);

  useEffect(() => tracker.current?.setModule(module), [module]);

  return null;
}
