import { useEffect, useLayoutEffect, useRef } from "react";
import { useLocation, useNavigate } from "react-router";
import { guardLeaving } from "@/core/saving";

interface GuardedPage {
  /**
   * Asks the user when something is unsaved. On consent it forgets at once that something was, so that the next one
   * who calls it does not ask again. Gets the query that is to be shown, unless the page itself is left.
   */
  mayLeave(query?: string): boolean;
  /** Gets the query, without its "?", when the page opens and after every change that was let through. */
  apply(query: string): void;
}

/** Keeps a page and its address in step. A change that the page refuses is taken back, replacing its history entry. */
export function useGuardedQuery(page: GuardedPage) {
  const location = useLocation();
  const navigate = useNavigate();
  const applied = useRef<string>(undefined);
  const latest = useRef(page);
  useLayoutEffect(() => {
    latest.current = page;
  });

  // Not a layout effect: the router takes no navigation before its own effects have run.
  useEffect(() => {
    const query = location.search.slice(1);
    if (query === applied.current) return;
    if (applied.current !== undefined && !latest.current.mayLeave(query)) {
      void navigate({ search: applied.current }, { replace: true });
      return;
    }
    applied.current = query;
    latest.current.apply(query);
  }, [location, navigate]);

  const { pathname } = location;
  useLayoutEffect(() => guardLeaving(pathname, () => latest.current.mayLeave()), [pathname]);
  useEffect(
    () => () => {
      applied.current = undefined;
    },
    [],
  );
}
