import { useEffect, useMemo, useRef } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { fresh } from "../api/request";
import { messageOf } from "../messageOf";
import { createLatest } from "./createLatest";

interface LoadState<Data> {
  /** None before the first answer. It stays through a reload, also one that fails. */
  data: Data | undefined;
  /** Also during a reload: a page shows its loading state while it has no data. */
  isLoading: boolean;
  /** Why the last load failed; empty when it did not, and while the next one runs. */
  error: string;
}

interface LoadOptions {
  /** The error text for a failure that has none. */
  failure?: string;
  /** Nothing is loaded while this is false; what has been loaded stays. */
  enabled?: boolean;
  /** Waits before the first load of a key, for a key that is being typed. */
  pauseMs?: number;
}

function createLoader<Data>(ask: () => Promise<Data>, describe: (error: unknown) => string) {
  const store = createStore<LoadState<Data>>(() => ({ data: undefined, isLoading: true, error: "" }));
  const { getState, setState } = store;
  const latest = createLatest();
  let isWanted = false;

  async function load() {
    if (!isWanted) return;
    const isLatest = latest.begin();
    // The first load begins in this state: telling of it would draw the page once more.
    const { isLoading, error } = getState();
    if (!isLoading || error) setState({ isLoading: true, error: "" });
    try {
      const data = await ask();
      if (isLatest()) setState({ data, isLoading: false });
    } catch (error) {
      if (isLatest()) setState({ error: describe(error), isLoading: false });
    }
  }

  async function renew() {
    if (!isWanted || getState().isLoading) return;
    const isLatest = latest.begin();
    try {
      const data = await ask();
      if (isLatest()) setState({ data, error: "" });
    } catch {
      // What is shown stays.
    }
  }

  const reload = () => fresh(load);

  function show(change: Partial<LoadState<Data>>) {
    setState(change);
    // The answer on its way may not know of the change.
    if (getState().isLoading) reload();
    else latest.cancel();
  }

  return {
    store,
    start(pauseMs: number) {
      isWanted = true;
      const timer = pauseMs > 0 ? setTimeout(load, pauseMs) : void load();
      return () => {
        isWanted = false;
        clearTimeout(timer);
        latest.cancel();
      };
    },
    actions: {
      /** Asks the server again. Never rejects. */
      reload,
      /** Like `reload`, but content with what the request cache holds. */
      reloadCached: load,
      /** Like `reloadCached`, but silent: no loading state takes a list away under the user's hands, and no failure. */
      renew,
      /** Shows this data in place of the loaded one. */
      set: (data: Data) => show({ data, error: "" }),
      /** Shows a change of the loaded data, if there is any yet. */
      patch(change: (data: Data) => Data) {
        const { data } = getState();
        show(data === undefined ? {} : { data: change(data) });
      },
    },
  };
}

/**
 * The data of a plain page. `key` names everything that `ask` depends on. Another key starts without data, and
 * neither a late answer nor a late `patch` of the earlier key reaches it.
 */
export function useLoad<Data>(key: string | number, ask: () => Promise<Data>, options: LoadOptions = {}) {
  const { failure = "加载失败", enabled = true, pauseMs = 0 } = options;
  const current = useRef({ ask, failure, pauseMs });
  current.current = { ask, failure, pauseMs };
  // biome-ignore lint/correctness/useExhaustiveDependencies: each key has a loader of its own
  const loader = useMemo(
    () =>
      createLoader(
        () => current.current.ask(),
        (error) => messageOf(error, current.current.failure),
      ),
    [key],
  );
  useEffect(() => (enabled ? loader.start(current.current.pauseMs) : undefined), [loader, enabled]);
  const state = useStore(loader.store);
  return { ...state, isLoading: enabled && state.isLoading, ...loader.actions };
}

export type Load<Data> = ReturnType<typeof useLoad<Data>>;
