import { groupBy } from "common/groupBy";
import type { KnowledgeBaseSource, KnowledgeEvidence, MaintenanceReminder } from "common/knowledge-bases";
import type { Backend } from "../core/backend";
import { notFound, Refusal } from "../core/http";
import { PAGE, QUIETLY, SOURCE, type StoredPage } from "./records";

/** What pages rest on. Reminders are computed from it, so none can be left over. */
export function createEvidence({ data, clock }: Backend) {
  const sources = data.collection(SOURCE);

  const evidenceOf = (user: number, page: StoredPage): KnowledgeEvidence[] =>
    page.citations.flatMap(({ source_id, source_revision }) => {
      const source = sources.get(user, source_id);
      if (!source) return [];
      const { id, title, revision, deleted_at, base_id } = source;
      return {
        id,
        title,
        source_revision,
        revision,
        deleted_at,
        source_scope: base_id ? undefined : "global",
      };
    });

  const citationsOf = (user: number, pages: StoredPage[]) =>
    pages.flatMap((page) => evidenceOf(user, page).map((evidence) => ({ page, evidence })));

  return {
    evidenceOf,

    sourcesOf: (user: number, pages: StoredPage[]): KnowledgeBaseSource[] =>
      [...groupBy(citationsOf(user, pages), ({ evidence }) => evidence.id).values()].flatMap((citing) => {
        if (!citing[0]) return [];
        const { id, title, deleted_at, source_scope } = citing[0].evidence;
        return {
          id,
          title,
          deleted_at,
          source_scope,
          citations: citing.map(({ page }) => ({ id: page.id })),
        };
      }),

    remindersOf: (user: number, pages: StoredPage[]): MaintenanceReminder[] =>
      citationsOf(user, pages)
        .filter(({ evidence }) => evidence.deleted_at || evidence.revision > evidence.source_revision)
        .map(({ page, evidence }) => ({
          reason: evidence.deleted_at ? "source_deleted" : "source_changed",
          title: page.title,
          page_id: page.id,
          page_revision: page.revision,
          source_id: evidence.id,
          source_title: evidence.title,
          source_revision: evidence.source_revision,
          current_revision: evidence.revision,
          source_scope: evidence.source_scope,
        })),

    /** The user has compared exactly these two revisions, and found that the page still holds. */
    verify(user: number, page: StoredPage, source: number, compared: { page: number; source: number }) {
      const evidence = evidenceOf(user, page).find(({ id }) => id === source);
      if (!evidence) throw notFound("这篇知识没有引用该来源");
      if (evidence.deleted_at) throw new Refusal(409, "来源已在回收站，请先恢复");
      if (page.revision !== compared.page || evidence.revision !== compared.source) {
        throw new Refusal(409, "知识或来源已有新的变化，请刷新后重新核对");
      }
      const verified = { at: clock.now().toISOString(), page_revision: page.revision };
      const citations = page.citations.map((citation) =>
        citation.source_id === source
          ? { ...citation, source_revision: evidence.revision, verified }
          : citation,
      );
      return data.collection(PAGE).update(user, page.id, { citations }, QUIETLY);
    },
  };
}
