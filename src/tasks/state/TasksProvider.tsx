import type { User } from "common/account";
import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { useLocation, useNavigate } from "react-router";
import { useStore } from "zustand";
import { getAuthToken } from "@/core/api";
import { usePreferences } from "@/core/preferences";
import { useAuth } from "@/core/session";
import { useToast } from "@/core/ui";
import { isSame } from "./records";
import type { TasksState } from "./state";
import { createTasksStore, type TasksStore } from "./store";

const Context = createContext<TasksStore | null>(null);

/** The store with all its operations. It stays the same while the page is mounted. */
export function useTasksStore(): TasksStore {
  const store = useContext(Context);
  if (!store) throw new Error("useTasksStore must be used on the task page");
  return store;
}

/** A part of the page's state. The component is drawn again only when that part changes. */
export const useTasks = <Part,>(select: (state: TasksState) => Part): Part =>
  useStore(useTasksStore(), select);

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
  const { token } = useAuth();
  const preferences = usePreferences();
  const toast = useToast();
  const location = useLocation();
  const navigate = useNavigate();
  const latest = useRef({ token, navigate });
  useLayoutEffect(() => {
    latest.current = { token, navigate };
  });

  const [store] = useState(() =>
    createTasksStore(
      {
        userId: user.id,
        preferences,
        toast,
        isSignedIn: () => getAuthToken() === latest.current.token,
        navigate: (query, options) => latest.current.navigate({ search: query }, options),
      },
      new URLSearchParams(location.search),
    ),
  );

  useEffect(() => store.start(), [store]);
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
