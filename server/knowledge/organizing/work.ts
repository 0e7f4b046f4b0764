import type { Backend } from "../../core/backend";
import { Refusal } from "../../core/http";
import { createGateway } from "../../models";
import { createBases } from "../bases";
import { createDirectories } from "../directories";
import { createPages } from "../pages";
import {
  CARD,
  type CheckOrder,
  JOB,
  QUIETLY,
  type StoredCard,
  type StoredJob,
  type StoredSource,
} from "../records";
import { createSources } from "../sources";
import { extractCards } from "./extractCards";
import { makePlan } from "./makePlan";
import { WITHOUT_MODEL } from "./splitting";
import { nearestFirst } from "./words";

const PAGES_OFFERED = 5;
const PAGES_RANKED = 100;

/** Jobs from before it was written down: few sources had been corrected by then. */
const FIRST: NonNullable<StoredJob["read"]> = { revision: 1, by_model: false };

/** Writes what the work has found, in the transaction that completes the job, and gives the job's summary. */
type Result = () => string;

export const newCard = (
  text: Pick<StoredCard, "title" | "content" | "reason">,
  source: { id: number; revision: number },
): Omit<StoredCard, "id" | "revision"> => ({
  ...text,
  status: "unassigned",
  error: "",
  plan: null,
  plan_version: 0,
  checked: null,
  target_base_id: null,
  applied_page_id: null,
  source_ids: [source.id],
  source_revisions: { [source.id]: source.revision },
  deleted_at: null,
});

/** What the two kinds of jobs do. Each reads all that it needs before its first wait. */
export function createWork(backend: Backend) {
  const cards = backend.data.collection(CARD);
  const jobs = backend.data.collection(JOB);
  const sources = createSources(backend);
  const bases = createBases(backend);
  const pages = createPages(backend);
  const gateway = createGateway(backend);

  /**
   * What has become cards already, of the text or of the draft, which keeps no older revision. What only the rules have
   * cut is still news to a model.
   */
  function textsRead(user: number, source: StoredSource, ofDraft: boolean, byModel: boolean) {
    const done = jobs
      .list(user)
      .filter(
        ({ kind, status, source_ids, use_draft }) =>
          kind === "extract" &&
          status === "completed" &&
          source_ids.includes(source.id) &&
          !!use_draft === ofDraft,
      );
    const revisions = done.flatMap(({ read = FIRST }) => (read.by_model || !byModel ? read.revision : []));
    if (ofDraft) return revisions.includes(source.draft_revision) ? [sources.draftOf(user, source)] : [];
    return [...new Set(revisions)].map((revision) => sources.textOf(user, source, revision).content);
  }

  async function extract(user: number, job: StoredJob, signal: AbortSignal): Promise<Result> {
    const source = sources.findLive(user, job.source_ids[0] ?? 0);
    const ofDraft = !!job.use_draft;
    const provider = gateway.provider();
    const read = { revision: ofDraft ? source.draft_revision : source.revision, by_model: !!provider };
    const found = await extractCards({
      title: source.title,
      text: ofDraft ? sources.draftOf(user, source) : sources.textOf(user, source).content,
      earlier: textsRead(user, source, ofDraft, read.by_model),
      provider,
      signal,
      onProgress: (summary) => jobs.update(user, job.id, { summary }, QUIETLY),
    });
    return () => {
      jobs.update(user, job.id, { read }, QUIETLY);
      // Lists show the newest first, and these should read in the order of the source.
      for (const card of found.cards.toReversed()) cards.insert(user, newCard(card, source));
      return ofDraft ? `${found.summary}（依据辅助草稿）` : found.summary;
    };
  }

  async function check(
    user: number,
    job: StoredJob,
    order: CheckOrder,
    signal: AbortSignal,
  ): Promise<Result> {
    const card = cards.get(user, job.candidate_id ?? 0);
    if (!card) throw new Refusal(404, "卡片不存在");
    const base = bases.find(user, order.base_id);
    const ranked = nearestFirst(bases.livePagesOf(user, base.id), card);
    const offered = order.page_id ? [pages.findLive(user, order.page_id)] : ranked.slice(0, PAGES_OFFERED);
    const cited = card.source_ids.map((id) => sources.find(user, id));
    const paths = createDirectories(backend)
      .list(user, base.id)
      .map(({ path }) => path);
    const provider = gateway.provider();
    const plan = await makePlan({
      card,
      base,
      folders: [...new Set([...paths, ...ranked.map(({ folder }) => folder)])].filter(Boolean).slice(0, 200),
      mode: order.mode,
      pages: offered.map((page) => {
        const { id, title, folder } = page;
        return { id, title, folder, content: pages.textOf(user, page) };
      }),
      provider,
      signal,
    });
    const checked = {
      sources: cited.map(({ id, revision, deleted_at }) => ({ id, revision, trashed: deleted_at !== null })),
      page_revision: offered.find(({ id }) => id === plan.page_id)?.revision ?? null,
      nearest_pages: ranked.slice(0, PAGES_RANKED).map(({ id }) => id),
    };
    return () => {
      const plan_version = card.plan_version + 1;
      cards.update(user, card.id, { status: "review", plan, plan_version, checked }, QUIETLY);
      const summary = `「${card.title}」${plan.page_id ? "将合并到已有知识" : "将新建知识页"}`;
      return provider ? summary : `${summary}：${WITHOUT_MODEL}`;
    };
  }

  return (user: number, job: StoredJob, signal: AbortSignal) =>
    job.check ? check(user, job, job.check, signal) : extract(user, job, signal);
}
