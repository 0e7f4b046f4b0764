import { bySortOrder } from "./sort-order";

export const BASE_LIMITS = { name: 120, description: 1000, rules: 12_000 };

export interface KnowledgeBase {
  id: number;
  name: string;
  description: string;
  page_count: number;
  updated_at: string;
}

export interface KnowledgeBaseDetail extends KnowledgeBase {
  rules: string;
  /** Of name, description and rules alone. */
  revision: number;
  chapter_start: 0 | 1;
  /** Trashed ones included. */
  pages: KnowledgeArticleRow[];
  sources: KnowledgeBaseSource[];
  directories: KnowledgeDirectory[];
  maintenance?: MaintenanceReminder[];
}

/** A page without its text. */
export interface KnowledgeArticleRow {
  id: number;
  title: string;
  /** Empty, "chapter" or "chapter/directory". */
  folder: string;
  revision: number;
  updated_at: string;
  starred: boolean;
  deleted_at: string | null;
}

export interface KnowledgeArticle extends KnowledgeArticleRow {
  base_id: number;
  content: string | null;
  /** Shown instead of `content` where there is any. */
  content_html: string | null;
  sources: KnowledgeEvidence[];
}

/** "global" for a source of the preparation; a source that a base keeps itself has none. */
export type SourceScope = "global" | undefined;

export interface KnowledgeEvidence {
  /** The source's. */
  id: number;
  title: string;
  /** The revision that the page cites. */
  source_revision: number;
  revision: number;
  deleted_at: string | null;
  source_scope?: SourceScope;
}

export interface KnowledgeBaseSource {
  id: number;
  title: string;
  deleted_at: string | null;
  source_scope?: SourceScope;
  /** The pages that cite it. */
  citations: { id: number }[];
}

export interface KnowledgeDirectory {
  id: number;
  path: string;
  sort_order: number;
}

export interface MaintenanceReminder {
  reason: "source_deleted" | "source_changed";
  /** The page's. */
  title: string;
  page_id: number;
  page_revision: number;
  source_id: number;
  source_title: string;
  source_revision: number;
  current_revision: number;
  source_scope?: SourceScope;
}

export interface KnowledgeArticleVersion {
  revision: number;
  reason: string;
  created_at: string;
  content: string;
}

/** The chapter and the directory, as far as a folder names them. */
export const folderSegments = (folder: string): string[] =>
  folder
    .split("/")
    .map((piece) => piece.trim())
    .filter(Boolean)
    .slice(0, 2);

export const normaliseFolder = (folder: string) => folderSegments(folder).join("/");

export const sortDirectories = <T extends KnowledgeDirectory>(directories: readonly T[]): T[] =>
  [...directories].sort(bySortOrder);

/** "" for a chapter, and for a directory its chapter. */
export const parentOf = (path: string) => path.slice(0, Math.max(0, path.indexOf("/")));

export const childrenOf = (directories: readonly KnowledgeDirectory[], parent: string) =>
  sortDirectories(directories.filter(({ path }) => parentOf(path) === parent));
