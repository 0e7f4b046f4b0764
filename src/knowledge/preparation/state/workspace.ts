import type { KnowledgeSource, PreparationChanges, PreparationWorkspace } from "common/knowledge";
import { knowledgeBasesApi, knowledgePreparationApi } from "@/core/api";
import { createLatest, startPolling } from "@/core/async";
import { isSame, isSameJson, keepKnown } from "@/core/keep-known";
import { messageOf } from "@/core/messageOf";
import { ACTION_FAILED } from "../rules/labels";
import { isAtWork } from "../rules/stages";
import { type Page, type PreparationState, selectedSourceRow, withLists } from "./page";

const POLL_MS = 3000;

function replacing<Entity extends { id: number }>(known: Entity[], changed: Entity[] = []) {
  const byId = new Map(changed.map((record) => [record.id, record]));
  return byId.size > 0 ? known.map((record) => byId.get(record.id) ?? record) : known;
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

  /** What has not changed stays the same object, so that a poll with nothing new draws nothing. */
  function show(answer: PreparationWorkspace) {
    const known = getState().workspace;
    const workspace = {
      sources: keepKnown(known.sources, answer.sources),
      candidates: keepKnown(known.candidates, answer.candidates, isSameJson),
      jobs: keepKnown(known.jobs, answer.jobs, isSameJson),
      imports: isSameJson(known.imports, answer.imports) ? known.imports : answer.imports,
    };
    if (!isSame<PreparationWorkspace>(workspace, known)) setState(withLists(workspace));
  }

  async function loadWorkspace({ visible = false } = {}) {
    const isLatest = loads.begin();
    if (visible) setState({ isLoading: true, loadError: "" });
    try {
      const answer = await knowledgePreparationApi.workspace();
      if (isLatest()) show(answer);
    } catch (error) {
      if (visible && isLatest()) setState({ loadError: messageOf(error, "知识整理加载失败") });
    }
    if (isLatest()) setState({ isLoading: false });
  }

  async function fetchSource() {
    const { sourceId } = getState();
    if (!sourceId) return;
    const isLatest = sourceFetches.begin();
    setState({ sourceError: "" });
    try {
      const fullSource = await knowledgePreparationApi.source(sourceId);
      if (isLatest()) setState({ fullSource });
    } catch (error) {
      if (!isLatest()) return;
      setState({ sourceError: messageOf(error, ACTION_FAILED) });
      page.report(error);
    }
  }

  /** Shows the answer of a write at once. A load that began before it must not undo that, so a new one follows. */
  function takeChanges({ sources, candidates, jobs }: Partial<PreparationChanges>) {
    const known = getState().workspace;
    show({
      ...known,
      sources: replacing(known.sources, sources),
      candidates: replacing(known.candidates, candidates),
      jobs: replacing(known.jobs, jobs),
    });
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
