import type { KnowledgeMeta, ParsedMaterial } from "common/knowledge";
import type { RequestOptions } from "../request";
import { encodedQuery, get, type Id, post, put, remove } from "./calls";

/** Collected material. */
export const knowledge = {
  meta: (options?: RequestOptions) => get<KnowledgeMeta>("/knowledge/meta", options),
  parse: (input: string) => post<ParsedMaterial>("/knowledge/parse", { input }, { timeoutMs: 70_000 }),
  list: (status?: string) => get(`/knowledge${encodedQuery("status", status)}`),
  create: (item: object) => post("/knowledge", item),
  update: (id: Id, patch: object) => put(`/knowledge/${id}`, patch),
  refetch: (id: Id, autoCompile = true) => post(`/knowledge/${id}/refetch`, { auto_compile: autoCompile }),
  reject: (id: Id) => post(`/knowledge/${id}/reject`),
  delete: (id: Id, permanent = false) => remove(`/knowledge/${id}${permanent ? "?permanent=true" : ""}`),
};
