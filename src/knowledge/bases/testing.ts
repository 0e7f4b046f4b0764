import type { KnowledgeArticleRow } from "common/knowledge-bases";

/** Pages with the ids 1, 2, 3 and so on. */
export const articleRows = (...rows: Partial<KnowledgeArticleRow>[]): KnowledgeArticleRow[] =>
  rows.map((row, index) => ({
    id: index + 1,
    title: `知识 ${index + 1}`,
    folder: "",
    revision: 1,
    updated_at: "2025-03-05 10:00",
    starred: false,
    deleted_at: null,
    ...row,
  }));
