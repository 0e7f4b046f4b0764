import {
  isSettled,
  type KnowledgeCard,
  type PreparationJob,
  type PreparationWorkspace,
} from "common/knowledge";
import { liveCard, PREPARATION_TABS, type Stage } from "./stages";

/** A stage, with at most one of a source and a card. */
export interface Place {
  stage: Stage;
  sourceId?: number;
  cardId?: number;
}

/** The knowledge page whose changed source sent the user here. */
export interface ReviewedPage {
  baseId: number;
  pageId: number;
}

const idIn = (keys: URLSearchParams, key: string) => Number(keys.get(key)) || undefined;

export function placeAt(query: string, stageBefore: Stage): Place {
  const keys = new URLSearchParams(query);
  const view = PREPARATION_TABS.find(({ key }) => key === keys.get("view"))?.key;
  const cardId = idIn(keys, "candidate");
  if (cardId) return { stage: view === "history" ? view : "pending", cardId };
  return { stage: view ?? stageBefore, sourceId: idIn(keys, "source") };
}

/** Where an id leads that another page knows. Only the first such key of the query counts. */
export function importedPlaceAt(query: string, workspace: PreparationWorkspace): Place | undefined {
  const { imports = [], sources } = workspace;
  const keys = new URLSearchParams(query);
  const imported = (kind: string, fits: (legacyId: string) => boolean) =>
    imports.find((row) => row.kind === kind && fits(row.legacy_id))?.entity_id;
  const inInbox = (sourceId?: number) => (sourceId ? ({ stage: "inbox", sourceId } as const) : undefined);

  const item = idIn(keys, "item");
  if (item) {
    const mapped = imported("collection", (legacyId) => legacyId === String(item));
    const source =
      sources.find(({ id }) => id === mapped) ?? sources.find((row) => row.collection_item_id === item);
    return inInbox(source?.id);
  }
  const source = keys.get("legacy_source");
  if (source) return inInbox(imported("source", (legacyId) => legacyId === source));
  const job = keys.get("legacy_job");
  const cardId = job && imported("operation", (legacyId) => legacyId.startsWith(`${job}:`));
  return cardId ? { stage: "pending", cardId } : undefined;
}

export const placeOfCard = (card: KnowledgeCard): Place => ({
  stage: isSettled(card) ? "history" : "pending",
  cardId: card.id,
});

export function placeOfJob(job: PreparationJob, { candidates }: PreparationWorkspace): Place | undefined {
  const card = liveCard(candidates, job.candidate_id);
  if (card) return placeOfCard(card);
  const [sourceId] = job.source_ids;
  return sourceId ? { stage: "inbox", sourceId } : undefined;
}

/** The source under review: the one that the query remembers, or else the one that it shows. */
export function reviewedSourceAt(query: string) {
  const keys = new URLSearchParams(query);
  return idIn(keys, "review_source") ?? idIn(keys, "source");
}

/** The query of a place. A review that is under way in the `current` query goes along, with this source. */
export function queryOf({ stage, sourceId, cardId }: Place, current = "", reviewedSource?: number) {
  const keys = new URLSearchParams({ view: stage });
  if (sourceId) keys.set("source", String(sourceId));
  if (cardId) keys.set("candidate", String(cardId));
  const before = new URLSearchParams(current);
  const page = before.get("target_page");
  if (page) {
    keys.set("target_page", page);
    keys.set("base", before.get("base") ?? "");
    keys.set("review_source", String(reviewedSource ?? ""));
  }
  return keys.toString();
}

export function reviewedPageAt(query: string): ReviewedPage | undefined {
  const keys = new URLSearchParams(query);
  const [baseId, pageId] = [idIn(keys, "base"), idIn(keys, "target_page")];
  return baseId && pageId ? { baseId, pageId } : undefined;
}

/** The page under review, for a card that cites the source under review. */
export function mergeTargetAt(query: string, sourceIds: number[]) {
  const reviewed = idIn(new URLSearchParams(query), "review_source");
  return reviewed && sourceIds.includes(reviewed) ? reviewedPageAt(query) : undefined;
}
