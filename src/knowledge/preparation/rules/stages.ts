import {
  isOpenJob,
  isSettled,
  type KnowledgeCard,
  type KnowledgeSourceRow,
  type PreparationChanges,
  type PreparationJob,
} from "common/knowledge";
import { searchedText } from "common/search";
import { JOB_STATUS_LABELS, jobTitle } from "./labels";

export const PREPARATION_TABS = [
  { key: "inbox", label: "收集箱" },
  { key: "organizing", label: "整理中" },
  { key: "pending", label: "待入库" },
  { key: "history", label: "处理记录" },
] as const;

export type Stage = (typeof PREPARATION_TABS)[number]["key"];

/** One row of a stage or of the trash. */
export type PreparationEntry = { id: number; title: string } & (
  | { kind: "source"; record: KnowledgeSourceRow }
  | { kind: "card"; record: KnowledgeCard }
  | { kind: "job"; record: PreparationJob }
);

export const entryKey = ({ kind, id }: PreparationEntry) => `${kind}:${id}`;

/** The most entries that go to the trash at once. */
export const BULK_LIMIT = 500;

function placeOf({ kind, record }: PreparationEntry): Stage | "trash" {
  if (record.deleted_at) return "trash";
  if (kind === "source") return "inbox";
  if (kind === "card") return isSettled(record) ? "history" : "pending";
  return isOpenJob(record) || record.status === "failed" ? "organizing" : "history";
}

/** Every record in the one list that shows it: sources, then cards, then jobs, each in the order given. */
export function sortIntoLists({ sources, candidates, jobs }: PreparationChanges) {
  const lists: Record<Stage | "trash", PreparationEntry[]> = {
    inbox: [],
    organizing: [],
    pending: [],
    history: [],
    trash: [],
  };
  const add = (entry: PreparationEntry) => lists[placeOf(entry)].push(entry);
  for (const record of sources) add({ kind: "source", id: record.id, title: record.title, record });
  for (const record of candidates) add({ kind: "card", id: record.id, title: record.title, record });
  for (const record of jobs) add({ kind: "job", id: record.id, title: jobTitle(record), record });
  return lists;
}

function textOf({ kind, title, record }: PreparationEntry) {
  if (kind === "source") return `${title} ${record.original_name}`;
  if (kind === "card") return `${title} ${record.content}`;
  return `${title} ${JOB_STATUS_LABELS[record.status]} ${record.summary} ${record.error}`;
}

export function matchingEntries(entries: PreparationEntry[], search: string) {
  const wanted = search.toLowerCase();
  return wanted ? entries.filter((entry) => searchedText(textOf(entry)).includes(wanted)) : entries;
}

/** By source id, the cards outside the trash that rest on it. */
export function cardsBySource(cards: KnowledgeCard[]) {
  const found = new Map<number, KnowledgeCard[]>();
  for (const card of cards) {
    if (card.deleted_at) continue;
    for (const id of card.source_ids) found.set(id, [...(found.get(id) ?? []), card]);
  }
  return found;
}

export const liveCard = (cards: KnowledgeCard[], id: number | null | undefined) =>
  cards.find((card) => card.id === id && !card.deleted_at);

export const isExtracting = (jobs: PreparationJob[], sourceId: number) =>
  jobs.some(
    (job) => job.kind === "extract" && !job.deleted_at && isOpenJob(job) && job.source_ids.includes(sourceId),
  );

/** The newest card that still waits, of those that an extraction has made, or else one that is done with. */
export function madeCard(
  { kind, status, source_ids }: PreparationJob,
  cards: ReturnType<typeof cardsBySource>,
) {
  if (kind !== "extract" || status !== "completed") return undefined;
  const made = cards.get(source_ids[0] ?? 0);
  return made?.find((card) => !isSettled(card)) ?? made?.[0];
}

/** A card under check counts too: its job is unknown here if the reload after starting it failed. */
export const isAtWork = ({ jobs, candidates }: PreparationChanges) =>
  jobs.some((job) => !job.deleted_at && isOpenJob(job)) ||
  candidates.some((card) => !card.deleted_at && card.status === "preparing");
