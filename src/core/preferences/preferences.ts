import { createStore } from "zustand/vanilla";
import { api } from "../api";
import { PREFERENCE_DEFAULTS } from "./defaults";
import { createLocalCopy, type PreferenceMap, textEntries } from "./local-copy";

export interface PreferencesState {
  preferences: PreferenceMap;
  /** True until the first load for the user has ended, well or badly. */
  loading: boolean;
  /**
   * True once the server's preferences have arrived. Before that the map may be an old copy or empty:
   * nothing may be derived from it and written back.
   */
  loadedFromServer: boolean;
  syncState: "idle" | "saving" | "saved" | "error";
}

const SYNC_DELAY_MS = 800;

/** Changes by key; `undefined` is a deletion. */
type Changes = Record<string, string | undefined>;

function withChanges(map: PreferenceMap, changes: Changes): PreferenceMap {
  return textEntries({ ...map, ...changes });
}

/**
 * The preferences of one user, or of nobody. Another user gets a store of their own, so that no answer and no
 * unsent change can pass from one to the other.
 */
export function createPreferences(userId: number | null, loading: boolean) {
  const localCopy = createLocalCopy(userId);
  const store = createStore<PreferencesState>(() => ({
    preferences: userId === null ? {} : localCopy.read(),
    loading,
    loadedFromServer: false,
    syncState: "idle",
  }));

  let connected = false;
  let queue: Record<string, string> = {};
  const sending = new Set<Record<string, string>>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let latestLoad = 0;
  /** What an answer that is still out may not know yet. */
  let newerThanLoad: Changes = {};

  const hasQueued = () => Object.keys(queue).length > 0;

  function change(changes: Changes) {
    Object.assign(newerThanLoad, changes);
    store.setState(({ preferences }) => ({ preferences: withChanges(preferences, changes) }));
    localCopy.write(withChanges(localCopy.read(), changes));
  }

  function schedule() {
    clearTimeout(timer);
    timer = setTimeout(flush, SYNC_DELAY_MS);
    store.setState({ syncState: "saving" });
  }

  function setPrefs(entries: Record<string, string>) {
    change(entries);
    if (userId === null) return;
    Object.assign(queue, entries);
    schedule();
  }

  function showOutcome() {
    const isBusy = sending.size > 0 || timer !== undefined;
    store.setState(({ syncState }) => {
      if (syncState === "idle") return {};
      return { syncState: isBusy ? "saving" : hasQueued() ? "error" : "saved" };
    });
  }

  async function flush() {
    clearTimeout(timer);
    timer = undefined;
    if (!connected) return;
    if (!hasQueued()) return showOutcome();
    const batch = queue;
    queue = {};
    sending.add(batch);
    store.setState({ syncState: "saving" });
    try {
      await api.settings.update(batch);
    } catch {
      const { preferences } = store.getState();
      // A key that was changed again meanwhile went its own way with the newer value.
      const unsent = Object.entries(batch).filter(([key, value]) => preferences[key] === value);
      queue = { ...Object.fromEntries(unsent), ...queue };
    }
    sending.delete(batch);
    showOutcome();
  }

  async function load() {
    if (userId === null) return;
    latestLoad += 1;
    const thisLoad = latestLoad;
    newerThanLoad = Object.assign({}, ...sending, queue);
    let answer: PreferenceMap | undefined;
    try {
      // Writes of settings leave the request cache as it is, so a cached answer may be older than they are.
      answer = textEntries(await api.settings.get(undefined, { cache: "no-store" }));
    } catch {
      // The local copy goes on serving.
    }
    if (thisLoad !== latestLoad) return;
    const preferences = withChanges(answer ?? localCopy.read(), newerThanLoad);
    if (answer) localCopy.write(preferences);
    store.setState((before) => ({
      preferences,
      loading: false,
      loadedFromServer: before.loadedFromServer || answer !== undefined,
    }));
  }

  function askBeforeLeaving(event: Event) {
    const { syncState } = store.getState();
    if (syncState === "saving" || syncState === "error" || hasQueued()) event.preventDefault();
  }

  return {
    getState: store.getState,
    subscribe: store.subscribe,

    /** Loads and keeps in step with the server until the returned function is called. */
    connect() {
      if (userId === null) return;
      connected = true;
      store.setState({ loading: true });
      if (hasQueued()) schedule();
      load();
      window.addEventListener("online", flush);
      window.addEventListener("beforeunload", askBeforeLeaving);
      return () => {
        connected = false;
        latestLoad += 1;
        clearTimeout(timer);
        timer = undefined;
        window.removeEventListener("online", flush);
        window.removeEventListener("beforeunload", askBeforeLeaving);
      };
    },

    getPref(key: string, fallback?: string | null): string {
      const { preferences } = store.getState();
      for (const map of [preferences, localCopy.read()]) {
        const value = Object.hasOwn(map, key) ? map[key] : undefined;
        if (value !== undefined) return value;
      }
      return fallback ?? PREFERENCE_DEFAULTS[key] ?? "";
    },
    getByPrefix(prefix: string): PreferenceMap {
      const entries = Object.entries(store.getState().preferences);
      return Object.fromEntries(entries.filter(([key]) => key.startsWith(prefix)));
    },
    setPref: (key: string, value: string) => setPrefs({ [key]: value }),
    setPrefs,
    /** As `setPref`, without waiting for further changes. */
    setPrefImmediately(key: string, value: string) {
      setPrefs({ [key]: value });
      flush();
    },
    deletePref(key: string) {
      change({ [key]: undefined });
      delete queue[key];
      if (userId !== null) api.settings.remove(key).catch(() => {});
    },
    reload: load,
    retrySync: flush,
  };
}

export type Preferences = ReturnType<typeof createPreferences>;
