import { dehydrate, QueryObserver } from "@tanstack/react-query";
import { expect, test } from "vitest";
import { makeQueryClient } from "./query-client";
import { shouldPersistQuery, trimPersistedPages } from "./stored-cache";

test("the stored copy has two pages of a list and the threads on screen, and no session, body or file", () => {
  const client = makeQueryClient("user:1");
  const shown = [["mail", "get"], { input: { id: "1" } }];
  client.setQueryData([["mail", "listThreads"]], { pages: [1, 2, 3], pageParams: ["", "a", "b"] });
  client.setQueryData(shown, "shown");
  client.setQueryData([["mail", "getEmailAliases"]], "aliases");
  const left = [[["mail", "get"], { input: { id: "2" } }], ["ferrow-session"], ["email-content", "1"]];
  for (const key of [...left, [["mail", "getMessageAttachments"]], [["connections", "getDefault"]]]) {
    client.setQueryData(key, "left out");
  }
  const stopShowing = new QueryObserver(client, { queryKey: shown, enabled: false }).subscribe(() => {});

  const clientState = dehydrate(client, { shouldDehydrateQuery: shouldPersistQuery });
  const stored = trimPersistedPages({ buster: "", timestamp: 0, clientState }).clientState.queries;
  expect(stored.map(({ state }) => state.data)).toEqual([
    { pages: [1, 2], pageParams: ["", "a"] },
    "shown",
    "aliases",
  ]);
  expect(client.getQueryData([["mail", "listThreads"]])).toMatchObject({ pages: [1, 2, 3] });
  stopShowing();
});
