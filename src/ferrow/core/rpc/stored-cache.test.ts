import { dehydrate, QueryObserver } from "@tanstack/react-query";
import { expect, test, vi } from "vitest";
import { makeQueryClient } from "./query-client";
import { createPersister, shouldPersistQuery, trimPersistedPages } from "./stored-cache";

/**
 * Vitest lifts `vi.mock` above the imports, so the map its factory uses has to be lifted with it.
 */
const { browser } = vi.hoisted(() => ({ browser: new Map<string, { bytes: ArrayBuffer }>() }));
vi.mock("idb-keyval", () => ({
  get: async (key: string) => browser.get(key),
  set: async (key: string, value: { bytes: ArrayBuffer }) => void browser.set(key, value),
}));

test("the stored copy has two pages of a list and the threads on screen, and no session, body or draft", () => {
  const client = makeQueryClient("user:1");
  const shown = [["mail", "get"], { input: { id: "1" } }];
  client.setQueryData([["mail", "listThreads"]], { pages: [1, 2, 3], pageParams: ["", "a", "b"] });
  client.setQueryData(shown, "shown");
  client.setQueryData([["mail", "getEmailAliases"]], "aliases");
  // The other thread has no observer, and the two keys that begin with a plain string name no
  // procedure.
  const left = [[["mail", "get"], { input: { id: "2" } }], ["ferrow-session"], ["email-content", "1"]];
  for (const key of [...left, [["drafts", "get"]], [["connections", "getDefault"]]]) {
    client.setQueryData(key, "left out");
  }
  // An observer makes this thread count as on screen; `enabled: false` keeps it from fetching.
  const stopShowing = new QueryObserver(client, { queryKey: shown, enabled: false }).subscribe(() => {});

  const clientState = dehydrate(client, { shouldDehydrateQuery: shouldPersistQuery });
  const stored = trimPersistedPages({ buster: "", timestamp: 0, clientState }).clientState.queries;
  expect(stored.map(({ state }) => state.data)).toEqual([
    { pages: [1, 2], pageParams: ["", "a"] },
    "shown",
    "aliases",
  ]);
  // Trimming works on copies, so the live list keeps its third page.
  expect(client.getQueryData([["mail", "listThreads"]])).toMatchObject({ pages: [1, 2, 3] });
  stopShowing();
});

test("the stored copy can be read only with its user's key", async () => {
  const client = makeQueryClient("user:7");
  client.setQueryData([["mail", "count"]], "体检报告");
  const copy = { buster: "1", timestamp: 5, clientState: dehydrate(client) };
  createPersister("user:7", "ab".repeat(32)).persistClient(copy);
  // Saving is throttled and sealing is asynchronous, so the write has to be waited for.
  await expect.poll(() => browser.size).toBe(1);

  expect(new TextDecoder().decode(browser.get("ferrow-query-cache-user:7")?.bytes)).not.toContain("体检报告");
  for (const key of ["cd".repeat(32), undefined])
    expect(await createPersister("user:7", key).restoreClient()).toBeUndefined();
  // `isInvalidated` was not set before saving: restoring adds it, so that old answers show but are
  // asked for again.
  expect(await createPersister("user:7", "ab".repeat(32)).restoreClient()).toMatchObject({
    timestamp: 5,
    clientState: { queries: [{ state: { data: "体检报告", isInvalidated: true } }] },
  });
});
