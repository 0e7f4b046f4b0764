import type { QueryClient } from "@tanstack/react-query";
import { takeArrivedAnswers } from "./early-answers";
import { RPC_ENDPOINT } from "./transport";

/** Puts what the host page has asked for where the views look for it: their first drawing then has its rows. */
export function seedCache(client: QueryClient) {
  for (const { address, body, text = "" } of takeArrivedAnswers(RPC_ENDPOINT)) {
    const path = address.slice(RPC_ENDPOINT.length + 1).split(".");
    const { cursor, direction: _, ...input } = JSON.parse(String(body)).json ?? {};
    const output = JSON.parse(text).result.data.json;
    if (cursor === undefined) client.setQueryData([path, { type: "query" }], output);
    else client.setQueryData([path, { input, type: "infinite" }], { pages: [output], pageParams: [cursor] });
  }
}
