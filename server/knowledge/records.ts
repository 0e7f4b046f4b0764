import type {
  KnowledgeCard,
  KnowledgeInsertionPlan,
  KnowledgeSourceRow,
  PreparationJob,
} from "common/knowledge";
import type { KnowledgeArticleRow, KnowledgeDirectory } from "common/knowledge-bases";
import type { Bulky } from "../core/bulky";
import type { Stored } from "../core/data";
import { defineBulkyKind, defineKind } from "../core/kinds";

/* The `revision` of a source or a page means "the text changed": everything else about them is written quietly. */

export interface StoredSource extends KnowledgeSourceRow {
  /** An upload. The original of any other source is its collected text. */
  file?: { stored: string; type: string };
  /** Only for a source that a base keeps itself. */
  base_id?: number;
}
export const SOURCE = defineKind<StoredSource>("knowledge_source", {
  files: ({ file }) => (file ? [file.stored] : []),
});

/** One for each revision of a source, so `sequence` is that revision. */
export interface SourceText extends Bulky {
  title: string;
  content: string;
  /** The revision that holds the text as it was collected; 0 for an upload. */
  original_revision: number;
  created_at: string;
}
export const SOURCE_TEXT = defineBulkyKind<SourceText>("knowledge_source_text");

/** At most one under a source. */
export const SOURCE_DRAFT = defineBulkyKind<Bulky & { title: string; content: string }>(
  "knowledge_source_draft",
);

/** What a check has seen. The plan is stale once any of it is otherwise. */
interface Checked {
  sources: { id: number; revision: number; trashed: boolean }[];
  page_revision: number | null;
  nearest_pages: number[];
}

export interface StoredCard extends Omit<KnowledgeCard, "stale_reasons" | "related_pages"> {
  checked: Checked | null;
}
export const CARD = defineKind<StoredCard>("knowledge_card");

export interface CheckOrder {
  base_id: number;
  mode: "auto" | KnowledgeInsertionPlan["mode"];
  page_id: number | null;
}

/** What an extraction has read together, and the cards that it has become. */
export interface Reading {
  /** The marks by which the pieces of the text are known again. */
  pieces: string[];
  cards: number[];
}

export interface StoredJob extends Stored, PreparationJob {
  id: number;
  use_draft?: boolean;
  made?: { by_model: boolean; readings: Reading[] };
  check?: CheckOrder;
  created_at: string;
}
export const JOB = defineKind<StoredJob>("knowledge_job");

export interface StoredBase extends Stored {
  name: string;
  description: string;
  rules: string;
  chapter_start: 0 | 1;
  updated_at: string;
}
export const BASE = defineKind<StoredBase>("knowledge_base");

interface StoredDirectory extends KnowledgeDirectory {
  revision: number;
  base_id: number;
}
export const DIRECTORY = defineKind<StoredDirectory>("knowledge_directory");

export interface Citation {
  source_id: number;
  source_revision: number;
  /** When the user last confirmed that the page still holds. */
  verified?: { at: string; page_revision: number };
}

export interface StoredPage extends KnowledgeArticleRow {
  base_id: number;
  citations: Citation[];
  /** Lets a check find the nearest pages without reading any. */
  words: string;
}
export const PAGE = defineKind<StoredPage>("knowledge_page");

/** One for each revision of a page, so `sequence` is that revision and the last one is the page's text. */
interface PageVersion extends Bulky {
  title: string;
  content: string;
  content_html: string;
  reason: string;
  created_at: string;
}
export const PAGE_VERSION = defineBulkyKind<PageVersion>("knowledge_page_version");

export const QUIETLY = { quiet: true };
