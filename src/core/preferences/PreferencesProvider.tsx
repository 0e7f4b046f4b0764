import { createContext, type ReactNode, useContext, useEffect, useMemo, useSyncExternalStore } from "react";
import { useAuth } from "../session";
import { createPreferences, type Preferences } from "./preferences";
import { createPreferencesView, type PreferencesContext } from "./view";

const nothing = async () => {};
const OUTSIDE: Preferences = {
  getState: () => STATE_OUTSIDE,
  subscribe: () => () => {},
  connect: () => undefined,
  getPref: () => "",
  getByPrefix: () => ({}),
  setPref: () => {},
  setPrefs: () => {},
  editPrefs: () => {},
  setPrefImmediately: () => {},
  deletePref: () => {},
  reload: nothing,
  retrySync: nothing,
};
const STATE_OUTSIDE = { preferences: {}, loading: true, loadedFromServer: false, syncState: "idle" } as const;

const Context = createContext(OUTSIDE);

/** The signed-in user's preferences. A component is drawn again only when something that it read changed. */
export function usePreferences(): PreferencesContext {
  const store = useContext(Context);
  const view = useMemo(() => createPreferencesView(store), [store]);
  return useSyncExternalStore(store.subscribe, view);
}

export function PreferencesProvider({ children }: { children: ReactNode }) {
  const { user, token, isInterrupted = false } = useAuth();
  // A page that waits for its user to sign in again keeps their preferences, with what is still to be sent.
  const isSignedIn = token !== null || isInterrupted;
  const userId = isSignedIn && user ? user.id : null;
  const store = useMemo(() => createPreferences(userId, isSignedIn), [userId, isSignedIn]);

  useEffect(() => (token ? store.connect() : undefined), [store, token]);

  return <Context value={store}>{children}</Context>;
}
