import type { Preferences, PreferencesState } from "./preferences";

type Operations = Omit<Preferences, "getState" | "subscribe" | "connect">;
export type PreferencesContext = PreferencesState & Operations;

/**
 * What one component sees of the preferences. It notes what the component reads and stays the same object
 * until some of that changes, so that a pane's width does not redraw every page.
 */
export function createPreferencesView(store: Preferences): () => PreferencesContext {
  const noted = new Map<string, (state: PreferencesState) => unknown>();
  const { getState, subscribe, connect, ...operations } = store;

  function read<Field extends keyof PreferencesState>(field: Field): PreferencesState[Field] {
    noted.set(field, (state) => state[field]);
    return getState()[field];
  }

  const draw = (): PreferencesContext => ({
    ...operations,
    get preferences() {
      return read("preferences");
    },
    get loading() {
      return read("loading");
    },
    get loadedFromServer() {
      return read("loadedFromServer");
    },
    get syncState() {
      return read("syncState");
    },
    getPref(key, fallback) {
      noted.set(`key ${key}`, (state) => state.preferences[key]);
      return store.getPref(key, fallback);
    },
    getByPrefix(prefix) {
      read("preferences");
      return store.getByPrefix(prefix);
    },
  });

  let seen = getState();
  let view = draw();
  return () => {
    const state = getState();
    const before = seen;
    seen = state;
    if (state !== before && [...noted.values()].some((pick) => pick(state) !== pick(before))) view = draw();
    return view;
  };
}
