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
 * Several parts at once. For what stands on the page hundreds of times: each subscription is asked at every change.
 */
export function useTaskParts<Parts extends object>(select: (state: TasksState) => Parts): Parts {
  const last = useRef<Parts>(undefined);
  return useTasks((state) => {
    const parts = select(state);
    const known = last.current;
    if (known && isSame(known, parts)) return known;
    last.current = parts;
    return parts;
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
