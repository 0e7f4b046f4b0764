import type { Backend } from "../../core/backend";
import { defineTable } from "../../core/tables";

/** Each row can say that a user has turned the mail AI off. No mail of theirs then goes to a model unasked. */
export const AI_VETOES = defineTable<(backend: Backend, owner: number) => boolean>();

export const isAiOff = (backend: Backend, owner: number) =>
  AI_VETOES.rows(backend).some((vetoes) => vetoes(backend, owner));
