import { defaultShouldDehydrateQuery, type InfiniteData, type Query } from "@tanstack/react-query";
import type { PersistedClient, Persister } from "@tanstack/react-query-persist-client";
import { isRecord } from "common/json";
import { del, get, set } from "idb-keyval";
import { createThrottle } from "../createThrottle";
import { procedureOf } from ".";
import { type Sealed, seal, unseal } from "./sealing";

const STORED_PAGES = 2;
const NEVER_STORED = ["", "drafts.get", "connections.getDefault"];

/** Only answers of procedures, and of whole threads only those on screen. */
export function shouldPersistQuery(query: Query) {
  const procedure = procedureOf(query.queryKey);
  if (!defaultShouldDehydrateQuery(query) || NEVER_STORED.includes(procedure)) return false;
  return procedure !== "mail.get" || query.getObserversCount() > 0;
}

export const firstPages = <Page, Cursor>(
  { pages, pageParams }: InfiniteData<Page, Cursor>,
  count: number,
) => ({
  pages: pages.slice(0, count),
  pageParams: pageParams.slice(0, count),
});

const isLong = (data: unknown): data is InfiniteData<unknown> =>
  isRecord(data) &&
  Array.isArray(data.pageParams) &&
  Array.isArray(data.pages) &&
  data.pages.length > STORED_PAGES;

export function trimPersistedPages(copy: PersistedClient): PersistedClient {
  const { clientState } = copy;
  if (!clientState.queries.some(({ state }) => isLong(state.data))) return copy;
  const queries = clientState.queries.map((query) => {
    const { state } = query;
    return isLong(state.data)
      ? { ...query, state: { ...state, data: firstPages(state.data, STORED_PAGES) } }
      : query;
  });
  return { ...copy, clientState: { ...clientState, queries } };
}

/** What changed while the page was closed was told to nobody: all of it shows at once, and is asked for again. */
function asStale(copy: PersistedClient): PersistedClient {
  for (const { state } of copy.clientState.queries) state.isInvalidated = true;
  return copy;
}

/**
 * A storage that is full or forbidden costs only the quick start. The copy outlives the sign-out, and the next one at
 * this browser may be somebody else: it is sealed with a key that the server gives to its user alone.
 */
export function createPersister(connectionId: string, storageKey = ""): Persister {
  const key = `ferrow-query-cache-${connectionId || "default"}`;
  const quietly = <Result>(use: () => Promise<Result>) =>
    Promise.resolve()
      .then(use)
      .catch(() => undefined);
  let newest: PersistedClient;
  const write = () => quietly(async () => set(key, await seal(trimPersistedPages(newest), storageKey)));
  const writing = createThrottle(write, 1000);
  return {
    persistClient(copy) {
      newest = copy;
      writing.trigger();
    },
    restoreClient: () =>
      quietly(async () => {
        const sealed = await get<Sealed>(key);
        return sealed && asStale(await unseal(sealed, storageKey));
      }),
    removeClient: () => quietly(() => del(key)),
  };
}
