import type { Backend } from "../../core/backend";
import { Refusal } from "../../core/http";
import { createGateway } from "../../models";
import { createBases } from "../bases";
import { createDirectories } from "../directories";
import { createPages } from "../pages";
import { CARD, type CheckOrder, JOB, QUIETLY, type StoredCard, type StoredJob } from "../records";
import { createSources } from "../sources";
import { type EarlierReading, extractCards } from "./extractCards";
import { makePlan } from "./makePlan";
import { WITHOUT_MODEL } from "./splitting";
import { nearestFirst } from "./words";

const PAGES_OFFERED = 5;
const PAGES_RANKED = 100;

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

  /** It still waits for the user, or stands in a base. Any other was given up, and may be made anew. */
  function isKept(user: number, card: StoredCard) {
    if (card.status === "applied")
      return pages.pages.get(user, card.applied_page_id ?? 0)?.deleted_at === null;
    return card.status !== "dismissed" && !card.deleted_at;
  }

  /** What only the rules have cut is still news to a model. */
  const readBefore = (user: number, source: number, byModel: boolean): EarlierReading[] =>
    jobs
      .list(user)
      .flatMap(({ source_ids, made }) => (made && source_ids.includes(source) ? made : []))
      .flatMap(({ by_model, readings }) => (by_model || !byModel ? readings : []))
      .map(({ pieces, cards: ids }) => {
        const kept = ids.flatMap((id) => cards.get(user, id) ?? []).filter((card) => isKept(user, card));
        return { pieces, kept, isWhole: kept.length === ids.length };
      });

  async function extract(user: number, job: StoredJob, signal: AbortSignal): Promise<Result> {
    const source = sources.findLive(user, job.source_ids[0] ?? 0);
    const provider = gateway.provider();
    const by_model = !!provider;
    const { summary, parts } = await extractCards({
      title: source.title,
      text: job.use_draft ? sources.draftOf(user, source) : sources.textOf(user, source).content,
      earlier: readBefore(user, source.id, by_model),
      provider,
      signal,
      onProgress: (summary) => jobs.update(user, job.id, { summary }, QUIETLY),
    });
    return () => {
      // Lists show the newest first, and these should read in the order of the source.
      const readings = parts.toReversed().map(({ pieces, found, kept }) => {
        const made = found.toReversed().map((card) => cards.insert(user, newCard(card, source)));
        return { pieces, cards: [...kept, ...made].map(({ id }) => id) };
      });
      jobs.update(user, job.id, { made: { by_model, readings } }, QUIETLY);
      return job.use_draft ? `${summary}（依据辅助草稿）` : summary;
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
