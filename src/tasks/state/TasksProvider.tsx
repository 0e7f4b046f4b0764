import type { User } from "common/account";
import { type ReactNode, useEffect, useLayoutEffect, useRef } from "react";
import { useLocation, useNavigate } from "react-router";
import { isSame } from "@/core/keep-known";
import { createStoreContext, useStartedStore } from "@/core/page-store";
import { usePreferences } from "@/core/preferences";
import type { TasksState } from "./state";
import { createTasksStore, type TasksStore } from "./store";

const {
  Context,
  useWhole: useTasksStore,
  usePart: useTasks,
} = createStoreContext<TasksState, TasksStore>("Not on the task page");

export { useTasks, useTasksStore };

/**
 * Several parts at once. For what stands on the page hundreds of times, since each subscription is asked at every
 * change: with `watched`, all that `select` reads of the state, other changes pass by for next to nothing. What else it
 * reads must then stay the same.
 */
export function useTaskParts<Parts extends object, Key extends keyof TasksState = keyof TasksState>(
  select: (state: Pick<TasksState, Key>) => Parts,
  watched?: readonly Key[],
): Parts {
  const last = useRef<{ state: TasksState; parts: Parts }>(undefined);
  return useTasks((state) => {
    const known = last.current;
    const isUntouched = known && watched?.every((key) => known.state[key] === state[key]);
    const parts = isUntouched ? known.parts : select(state);
    last.current = { state, parts: known && isSame(known.parts, parts) ? known.parts : parts };
    return last.current.parts;
  });
}

/** The state of the task page for one signed-in user: give it the user's id as key. */
export function TasksProvider({ user, children }: { user: User; children: ReactNode }) {
  const preferences = usePreferences();
  const location = useLocation();
  const navigate = useNavigate();
  const latest = useRef({ navigate });
  useLayoutEffect(() => {
    latest.current = { navigate };
  });

  const store = useStartedStore(({ toast, isSignedIn }) =>
    createTasksStore(
      {
        userId: user.id,
        preferences,
        toast,
        isSignedIn,
        navigate: (query, options) => latest.current.navigate({ search: query }, options),
      },
      new URLSearchParams(location.search),
    ),
  );

  // Each visit counts, also of an address that was visited before.
  useEffect(() => store.followAddress(new URLSearchParams(location.search)), [store, location]);

  const { loadedFromServer } = preferences;
  useEffect(() => {
    if (loadedFromServer) store.takePreferences();
  }, [store, loadedFromServer]);
  const visibility = preferences.getPref("todoSmartViewVisibility");
  const order = preferences.getPref("todoSmartViewOrder", "[]");
  // biome-ignore lint/correctness/useExhaustiveDependencies: the store reads both preferences itself
  useEffect(store.takeSmartViews, [visibility, order]);

  return <Context value={store}>{children}</Context>;
}
