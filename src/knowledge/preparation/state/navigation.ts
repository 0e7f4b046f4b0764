import { isOpenJob, type KnowledgeSource, type PreparationJob } from "common/knowledge";
import {
  importedPlaceAt,
  type Place,
  placeAt,
  placeOfCard,
  placeOfJob,
  queryOf,
  reviewedSourceAt,
} from "../rules/address";
import { madeCard } from "../rules/stages";
import { hasUnsaved, NOT_MANAGING, NOTHING_UNSAVED, type Page, type PreparationState } from "./page";
import type { Workspace } from "./workspace";

/** Where the user is on the page, in step with the address. */
export function createNavigation(page: Page, workspace: Workspace) {
  const { getState, setState } = page;

  const showing = ({ stage, sourceId, cardId }: Place) => ({
    ...(stage !== getState().stage && NOT_MANAGING),
    ...(sourceId !== getState().sourceId && { sourceError: "" }),
    stage,
    sourceId,
    cardId,
  });

  function showQuery(query: string) {
    const state = getState();
    setState({
      ...NOTHING_UNSAVED,
      ...showing(importedPlaceAt(query, state.workspace) ?? placeAt(query, state.stage)),
      query,
      outcome: "",
      isCaptureOpen: false,
      detailGeneration: state.detailGeneration + 1,
    });
  }

  /** Shows it at once: the address follows a moment later. */
  function goTo(query: string, { replace = false } = {}) {
    if (!page.isOpen) return;
    const isNew = query !== getState().query;
    showQuery(query);
    if (isNew) page.writeQuery(query, replace);
  }

  function navigate(place: Place) {
    const state = getState();
    if (state.action || !page.mayDiscard()) return;
    const query = queryOf(place, state.query, reviewedSourceAt(state.query) ?? state.sourceId);
    // The same place is built afresh only to drop what the user has just given up.
    if (query !== state.query || hasUnsaved(state)) goTo(query);
  }

  /** The extraction that the user waits for, and where they do so. */
  let awaited: { jobId: number; query: string } | undefined;

  const jobWith = (jobId?: number) => getState().workspace.jobs.find(({ id }) => id === jobId);

  /** Goes to the cards that a job has made, and tells there how it ended. False when there are none. */
  function goToMade(job?: PreparationJob, options?: { replace: boolean }) {
    const { cardsBySource, query } = getState();
    const card = job && madeCard(job, cardsBySource);
    if (!card) return false;
    goTo(queryOf(placeOfCard(card), query, job.source_ids[0]), options);
    setState({ outcome: job.summary });
    return true;
  }

  /** Leads on to the cards that the user has waited for, unless they have begun something else since. */
  function showAwaited({ query, search, action, isManaging, isTrashOpen, isCaptureOpen }: PreparationState) {
    const job = jobWith(awaited?.jobId);
    if (!awaited || !job || isOpenJob(job)) return;
    const isWaiting =
      query === awaited.query && !(search || action || isManaging || isTrashOpen || isCaptureOpen);
    awaited = undefined;
    if (isWaiting) goToMade(job, { replace: true });
  }

  return {
    start: () =>
      page.subscribe((state, before) => {
        if (state.workspace === before.workspace) return;
        // An id of another page can only be looked up once the workspace knows it.
        const place = importedPlaceAt(state.query, state.workspace);
        if (place) setState(showing(place));
        showAwaited(state);
      }),

    goTo,
    actions: {
      navigate,
      /** Asked before the address changes from outside. That of the page itself is reported late, and leaves nothing. */
      mayLeave: (query?: string) =>
        query === getState().query || (getState().action !== "bulk-trash" && page.mayDiscard()),
      applyQuery(query: string) {
        if (query !== getState().query) showQuery(query);
      },

      openJob(job: PreparationJob) {
        const place = placeOfJob(job, getState().workspace);
        if (place) navigate(place);
      },

      /**
       * Leads on to the cards of an extraction or, until they are there, to its job, unless the user has gone elsewhere
       * since. The search that found the source ends with it: it would hide both.
       */
      showExtraction(sourceId: number, jobId: number, foundBy = "") {
        const { sourceId: current, query, search } = getState();
        if (current !== sourceId) return;
        if (search === foundBy) setState({ search: "" });
        awaited = undefined;
        if (goToMade(jobWith(jobId))) return;
        goTo(queryOf({ stage: "organizing" }, query, sourceId));
        awaited = { jobId, query: getState().query };
      },

      openCapture() {
        if (!getState().action && page.mayDiscard()) setState({ isCaptureOpen: true });
      },

      closeCapture() {
        if (!getState().isCaptureBusy && page.mayDiscard()) setState({ isCaptureOpen: false });
      },

      /** `textless` names the files among the captured ones of which no card can be made yet. */
      async showCaptured(source: KnowledgeSource, textless: string[] = []) {
        // The dialog is gone if the user left during the upload.
        if (getState().isCaptureOpen) {
          setState({ fullSource: source });
          goTo(queryOf({ stage: "inbox", sourceId: source.id }));
        }
        await workspace.loadWorkspace();
        if (textless.length > 0)
          page.toast.info(`原件已保存，但没有读出文字，补充正文后才能提炼卡片：${textless.join("、")}`);
        else page.toast.success("原始资料已保存，提炼卡片后再选择知识库");
      },
    },
  };
}

export type Navigation = ReturnType<typeof createNavigation>;
