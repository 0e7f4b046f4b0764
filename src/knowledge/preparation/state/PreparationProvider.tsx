import { type ReactNode, useLayoutEffect, useMemo } from "react";
import { useNavigate } from "react-router";
import { createStoreContext, useStartedStore } from "@/core/page-store";
import { useGuardedQuery } from "../../shared/useGuardedQuery";
import { justDoneEntries, type NOTHING_UNSAVED, type PreparationState, visibleEntries } from "./page";
import { createPreparationStore, type PreparationStore } from "./store";

const { Context, useWhole, usePart } = createStoreContext<PreparationState, PreparationStore>(
  "Not on the knowledge preparation page",
);

export { usePart as usePreparation, useWhole as usePreparationStore };

export function PreparationProvider({ children }: { children: ReactNode }) {
  const navigate = useNavigate();
  const store = useStartedStore(({ toast }) =>
    createPreparationStore({
      toast,
      writeQuery: (search, replace) => void navigate({ search }, { replace }),
    }),
  );
  useGuardedQuery({ mayLeave: store.mayLeave, apply: store.applyQuery });
  return <Context value={store}>{children}</Context>;
}

/** The current stage's list after the search. */
export function useVisibleEntries() {
  const lists = usePart((state) => state.lists);
  const stage = usePart((state) => state.stage);
  const search = usePart((state) => state.search);
  return useMemo(() => visibleEntries({ lists, stage, search }), [lists, stage, search]);
}

/** The jobs that ended last, while the list of those at work is looked at. */
export function useJustDoneEntries() {
  const lists = usePart((state) => state.lists);
  const stage = usePart((state) => state.stage);
  const search = usePart((state) => state.search);
  const endedJobs = usePart((state) => state.endedJobs);
  return useMemo(
    () => justDoneEntries({ lists, stage, search, endedJobs }),
    [lists, stage, search, endedJobs],
  );
}

export const useIsActing = () => usePart((state) => state.action !== undefined);

/**
 * Tells the page, for as long as it holds, that leaving a pane or the form would lose something. The returned function
 * tells it again: the user may give up an edit, stay after all, and type on.
 */
export function useUnsavedFlag(flag: keyof typeof NOTHING_UNSAVED, holds: boolean) {
  const { getState, setState } = useWhole();
  useLayoutEffect(() => {
    if (!holds) return;
    setState({ [flag]: true });
    return () => setState({ [flag]: false });
  }, [setState, flag, holds]);
  return () => holds && !getState()[flag] && setState({ [flag]: true });
}
