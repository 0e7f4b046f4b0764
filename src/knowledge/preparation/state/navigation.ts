import type { KnowledgeSource, PreparationJob } from "common/knowledge";
import {
  importedPlaceAt,
  type Place,
  placeAt,
  placeOfJob,
  queryOf,
  reviewedSourceAt,
} from "../rules/address";
import { hasUnsaved, NOT_MANAGING, NOTHING_UNSAVED, type Page } from "./page";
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

  return {
    /** An id of another page can only be looked up once the workspace knows it. */
    start: () =>
      page.subscribe((state, before) => {
        const place = state.workspace !== before.workspace && importedPlaceAt(state.query, state.workspace);
        if (place) setState(showing(place));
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

      /** Leads on to the job of an extraction, unless the user has gone elsewhere since. */
      showExtraction(sourceId: number) {
        const state = getState();
        if (state.sourceId === sourceId) goTo(queryOf({ stage: "organizing" }, state.query, sourceId));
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
