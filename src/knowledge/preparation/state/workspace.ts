import type {
  KnowledgeSource,
  PreparationChanges,
  PreparationJob,
  PreparationWorkspace,
} from "common/knowledge";
import { knowledgeBasesApi, knowledgePreparationApi } from "@/core/api";
import { createLatest, startPolling } from "@/core/async";
import { isSame, isSameJson, keepKnown } from "@/core/keep-known";
import { messageOf } from "@/core/messageOf";
import { ACTION_FAILED } from "../rules/labels";
import { isAtWork, liveCard } from "../rules/stages";
import { type Page, type PreparationState, selectedSourceRow, withLists } from "./page";

const POLL_MS = 3000;
const ENDED_SHOWN = 3;

/** New records stand first, as in the lists of the server. */
function withChanges<Entity extends { id: number }>(known: Entity[], changed: Entity[] = []) {
  const byId = new Map(changed.map((record) => [record.id, record]));
  const kept = known.map((record) => {
    const now = byId.get(record.id);
    byId.delete(record.id);
    return now ?? record;
  });
  return [...byId.values(), ...kept];
}

const merged = (
  known: PreparationWorkspace,
  changes: Partial<PreparationWorkspace>,
): PreparationWorkspace => ({
  sources: withChanges(known.sources, changes.sources),
  candidates: withChanges(known.candidates, changes.candidates),
  jobs: withChanges(known.jobs, changes.jobs),
  imports: [
    ...(known.imports ?? []).filter(
      ({ entity_id }) => !changes.imports?.some((changed) => changed.entity_id === entity_id),
    ),
    ...(changes.imports ?? []),
  ],
});

const isDone = ({ status }: PreparationJob) => status === "completed";

/** One without a model may be over before it was ever seen at work. */
function newlyEnded(before: PreparationJob[], now: PreparationJob[]) {
  const doneBefore = new Set(before.filter(isDone).map(({ id }) => id));
  return now.filter((job) => isDone(job) && !doneBefore.has(job.id)).map(({ id }) => id);
}

/** Names the version of the selected source that is worth fetching; empty while there is none. */
function wantedSource(state: PreparationState) {
  const row = selectedSourceRow(state);
  if (!state.sourceId || state.isLoading || state.isDetailUnsaved || row?.deleted_at) return "";
  return [state.sourceId, row?.revision, row?.draft_revision].join();
}

/** Keeps the workspace and the selected source up with the server. */
export function createWorkspace(page: Page) {
  const { getState, setState } = page;
  const loads = createLatest();
  const sourceFetches = createLatest();
  /** As the server last told it. To ask with its `state` brings only what has changed since. */
  let told: PreparationWorkspace = { ...getState().workspace, state: "none" };

  /** What has not changed stays the same object, so that a poll with nothing new draws nothing. */
  function show(answer: PreparationWorkspace) {
    const known = getState().workspace;
    const workspace = {
      sources: keepKnown(known.sources, answer.sources),
      candidates: keepKnown(known.candidates, answer.candidates, isSameJson),
      jobs: keepKnown(known.jobs, answer.jobs, isSameJson),
      imports: isSameJson(known.imports, answer.imports) ? known.imports : answer.imports,
    };
    if (isSame<PreparationWorkspace>(workspace, known)) return;
    const { endedJobs, isLoading } = getState();
    const ended = isLoading || workspace.jobs === known.jobs ? [] : newlyEnded(known.jobs, workspace.jobs);
    setState({ ...withLists(workspace), endedJobs: [...ended, ...endedJobs].slice(0, ENDED_SHOWN) });
  }

  async function loadWorkspace({ visible = false } = {}) {
    const isLatest = loads.begin();
    if (visible) setState({ isLoading: true, loadError: "" });
    try {
      const answer = await knowledgePreparationApi.workspace(told.state);
      if (!isLatest()) return;
      show(answer.since ? merged(told, answer) : answer);
      told = { ...getState().workspace, state: answer.state };
    } catch (error) {
      // A silent load that took the place of a visible one has to answer for it.
      if (isLatest() && getState().isLoading) setState({ loadError: messageOf(error, "知识整理加载失败") });
    }
    if (isLatest()) setState({ isLoading: false });
  }

  /** There is no call for a single card. */
  async function readCard(cardId: number) {
    await loadWorkspace();
    const card = liveCard(getState().workspace.candidates, cardId);
    if (!card) throw new Error("这张卡片已在别处移入回收站，请先恢复");
    return card;
  }

  async function fetchSource() {
    const { sourceId } = getState();
    if (!sourceId) return;
    const isLatest = sourceFetches.begin();
    setState({ sourceError: "" });
    try {
      if (getState().fullSource?.id !== sourceId) {
        const first = await knowledgePreparationApi.source(sourceId, "beginning");
        if (!isLatest()) return;
        if ("content" in first) return setState({ fullSource: first });
        setState({ sourceBeginning: first });
      }
      const fullSource = await knowledgePreparationApi.source(sourceId);
      if (isLatest()) setState({ fullSource, sourceBeginning: undefined });
    } catch (error) {
      if (!isLatest()) return;
      setState({ sourceError: messageOf(error, ACTION_FAILED) });
      page.report(error);
    }
  }

  /** Shows the answer of a write at once. A load that began before it must not undo that, so a new one follows. */
  function takeChanges(changes: Partial<PreparationChanges>) {
    show(merged(getState().workspace, changes));
    void loadWorkspace();
  }

  function takeSource(source: KnowledgeSource) {
    if (source.id === getState().sourceId) {
      sourceFetches.cancel();
      setState({ fullSource: source });
    }
    takeChanges({ sources: [source] });
  }

  const actOnJob = (call: (jobId: number) => Promise<unknown>) => (jobId: number) =>
    page.runAction("job", async () => {
      await call(jobId);
      await loadWorkspace();
    });

  function start() {
    let stopPolling: (() => void) | undefined;
    let fetched = "";
    const unsubscribe = page.subscribe((state, before) => {
      if (state.workspace !== before.workspace && isAtWork(state.workspace) !== !!stopPolling) {
        stopPolling?.();
        stopPolling = stopPolling
          ? undefined
          : startPolling({ everyMs: POLL_MS, ask: () => void loadWorkspace() });
      }
      const wanted = wantedSource(state);
      if (wanted === fetched) return;
      fetched = wanted;
      if (wanted) void fetchSource();
    });
    void loadWorkspace({ visible: true });
    knowledgeBasesApi.list().then(
      (bases) => setState({ bases }),
      () => page.isOpen && page.toast.info("知识库列表暂不可用，收集和整理仍可使用"),
    );
    return () => {
      unsubscribe();
      stopPolling?.();
      loads.cancel();
      sourceFetches.cancel();
    };
  }

  return {
    start,
    actions: {
      loadWorkspace,
      readCard,
      fetchSource,
      takeChanges,
      takeSource,
      retryJob: actOnJob(knowledgePreparationApi.retry),
      cancelJob: actOnJob(knowledgePreparationApi.cancel),
      openSnapshot: (sourceId: number, revision?: number) =>
        knowledgePreparationApi
          .source(sourceId, revision)
          .then((snapshot) => setState({ snapshot }), page.report),
    },
  };
}

export type Workspace = ReturnType<typeof createWorkspace>["actions"];
