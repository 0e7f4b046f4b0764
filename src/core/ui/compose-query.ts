/*
 * Turns a query parameter into one call of an action: the effect takes `compose` out of the
 * address, then runs the newest action passed in.
 */
import { useEffect, useRef } from "react";
import { type Location, useLocation, useNavigate } from "react-router";

/** Runs a page's create action once when the route asks for it: "/notes?compose=note". */
export function useComposeQueryAction(kind: string, action: () => void) {
  const location = useLocation();
  const navigate = useNavigate();
  const handled = useRef<Location>(undefined);
  const latest = useRef(action);
  latest.current = action;

  useEffect(() => {
    const query = new URLSearchParams(location.search);
    // The effect can run again for the same location before the navigation lands; comparing the
    // object stops a second call.
    if (query.get("compose") !== kind || handled.current === location) return;
    handled.current = location;
    query.delete("compose");
    navigate(
      { pathname: location.pathname, search: query.toString(), hash: location.hash },
      { replace: true, state: location.state },
    );
    latest.current();
  }, [kind, location, navigate]);
}
