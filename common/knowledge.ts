/** Material on its way into a base: sources, the cards made of them, and the jobs that do the making. */

/** Of cards, sources and pages alike. */
export const KNOWLEDGE_LIMITS = { title: 240, folder: 120, text: 2_000_000 };

/** As the workspace lists it, which is asked for every few seconds. */
export interface KnowledgeSourceRow {
  id: number;
  title: string;
  original_name: string;
  source_url?: string;
  /** Of the text alone: cards and pages cite it. */
  revision: number;
  parse_status: "ready" | "pending" | "failed";
  parse_error: string;
  draft_revision: number;
  collection_item_id?: number;
  deleted_at: string | null;
}

interface SourceTexts {
  /** As it was collected; empty for an uploaded file. */
  original_content: string;
  content: string;
  draft_content: string;
}

export interface KnowledgeSource extends KnowledgeSourceRow, SourceTexts {
  draft_title: string;
}

/** A long source at first sight. It has no `content`, so nobody takes the cut text for the whole. */
export interface KnowledgeSourceBeginning extends KnowledgeSourceRow {
  beginning: SourceTexts;
}

/** A source at one revision. */
export interface SourceSnapshot {
  title: string;
  content: string;
  original_content: string;
  revision: number;
  selected_revision?: number;
  viewed_revision?: number;
  current_revision?: number;
  deleted_at: string | null;
}

export type KnowledgeCardStatus = "unassigned" | "preparing" | "review" | "applied" | "dismissed" | "failed";

export interface KnowledgeInsertionPlan {
  mode: "create" | "update";
  page_id: number | null;
  title: string;
  /** In a merge, the whole final page. */
  content: string;
  folder: string;
  reason: string;
  /** In a merge, the page as it is. */
  original_content: string;
  target_base_id: number;
}

export interface KnowledgeCard {
  id: number;
  revision: number;
  plan_version: number;
  title: string;
  content: string;
  reason: string;
  status: KnowledgeCardStatus;
  error: string;
  /** Why the plan must be checked again. */
  stale_reasons: string[];
  target_base_id: number | null;
  applied_page_id: number | null;
  source_ids: number[];
  /** By source id, the revision that the card cites. */
  source_revisions: Record<number, number>;
  plan: KnowledgeInsertionPlan | null;
  related_pages: { id: number; title: string }[];
  deleted_at: string | null;
}

export const isSettled = ({ status }: Pick<KnowledgeCard, "status">) =>
  status === "applied" || status === "dismissed";

export interface PreparationJob {
  id: number;
  kind: "extract" | "check";
  status: "queued" | "running" | "completed" | "failed" | "cancelled";
  summary: string;
  error: string;
  source_ids: number[];
  candidate_id: number | null;
  deleted_at: string | null;
}

export const isOpenJob = ({ status }: Pick<PreparationJob, "status">) =>
  status === "queued" || status === "running";

/** Leads from an id that another page knows to the source or card that came of it. */
export interface LegacyImport {
  kind: "collection" | "source" | "operation";
  legacy_id: string;
  entity_id: number;
}

export interface PreparationChanges {
  sources: KnowledgeSourceRow[];
  candidates: KnowledgeCard[];
  jobs: PreparationJob[];
}

/** Trashed records included, newest first. */
export interface PreparationWorkspace extends PreparationChanges {
  imports?: LegacyImport[];
  /** The name of this state of the workspace, by which a client asks for what has changed since. */
  state?: string;
  /** The state to which these are the changes. Without it they are everything. */
  since?: string;
}

export interface ParsedMaterial {
  source_title: string;
  source_content: string;
  source_url: string;
  warning?: string;
}

/** Where the collectors file what they get. */
export interface KnowledgeMeta {
  personal_sections: string[];
  work_sections: string[];
}
