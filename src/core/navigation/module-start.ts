import { useEffect, useEffectEvent, useRef } from "react";
import { useLocation, useNavigationType } from "react-router";

/** The state of a link that leads to a module's start. */
export const TO_START = { toStart: true };

/** Whoever presses the module that they are in wants its start: here a page resets what its address does not hold. */
export function useModuleStart(showStart: () => void) {
  const location = useLocation();
  const isWayBack = useNavigationType() === "POP";
  const seen = useRef(location);
  const show = useEffectEvent(showStart);
  useEffect(() => {
    // A page that has just opened is at its start.
    if (seen.current === location) return;
    seen.current = location;
    if (!isWayBack && location.state?.toStart) show();
  }, [location, isWayBack]);
}
