import type { KnowledgeBase } from "common/knowledge-bases";
import type { Backend } from "../core/backend";
import { notFound } from "../core/http";
import { BASE, PAGE, QUIETLY, type StoredBase } from "./records";

export function createBases({ data, clock }: Backend) {
  const bases = data.collection(BASE);
  const now = () => clock.now().toISOString();

  const pagesOf = (user: number, base: number) =>
    data
      .collection(PAGE)
      .list(user)
      .filter(({ base_id }) => base_id === base);
  const livePagesOf = (user: number, base: number) => pagesOf(user, base).filter((page) => !page.deleted_at);

  return {
    bases,
    pagesOf,
    livePagesOf,
    find(user: number, id: number) {
      const base = bases.get(user, id);
      if (!base) throw notFound("知识库不存在或已被删除");
      return base;
    },
    show: (user: number, { id, name, description, updated_at }: StoredBase): KnowledgeBase => ({
      id,
      name,
      description,
      updated_at,
      page_count: livePagesOf(user, id).length,
    }),
    create: (user: number, fields: { name: string; description: string }) =>
      bases.insert(user, { ...fields, rules: "", chapter_start: 1, updated_at: now() }),
    change: (user: number, id: number, fields: Partial<Pick<StoredBase, "name" | "description" | "rules">>) =>
      bases.update(user, id, { ...fields, updated_at: now() }),
    /** Leaves the revision, so that an open rules form can still be saved. */
    touch: (user: number, id: number, fields: Partial<Pick<StoredBase, "chapter_start">> = {}) =>
      bases.update(user, id, { ...fields, updated_at: now() }, QUIETLY),
  };
}
