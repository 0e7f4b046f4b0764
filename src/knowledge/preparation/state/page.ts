import type {
  KnowledgeSource,
  KnowledgeSourceBeginning,
  PreparationWorkspace,
  SourceSnapshot,
} from "common/knowledge";
import type { KnowledgeBase } from "common/knowledge-bases";
import { createStore } from "zustand/vanilla";
import { messageOf } from "@/core/messageOf";
import { type Place, placeOfCard } from "../rules/address";
import { ACTION_FAILED } from "../rules/labels";
import { cardsBySource, matchingEntries, sortIntoLists } from "../rules/stages";

export interface PageServices {
  toast: Record<"success" | "error" | "info", (message: string) => unknown>;
  /** Writes a query into the address, as a new entry of the history or in place of the last. */
  writeQuery(query: string, replace: boolean): void;
}

export interface PreparationState extends Place, ReturnType<typeof withLists> {
  bases: KnowledgeBase[];
  isLoading: boolean;
  loadError: string;
  search: string;
  /** The last query that was applied, without its "?". */
  query: string;
  /** How the extraction ended that has led here. */
  outcome: string;
  /** Raised to build the detail pane afresh. */
  detailGeneration: number;
  /** The selected source with its texts, which the workspace leaves out. */
  fullSource?: KnowledgeSource;
  /** What a long one begins with, until it has come. */
  sourceBeginning?: KnowledgeSourceBeginning;
  sourceError: string;
  snapshot?: SourceSnapshot;
  /** The ids of the jobs that ended last while the page was open. Their results are still to be looked at. */
  endedJobs: number[];
  isDetailUnsaved: boolean;
  isCaptureOpen: boolean;
  isCaptureUnsaved: boolean;
  isCaptureBusy: boolean;
  /** The running page action. */
  action?: "job" | "restore" | "bulk-trash";
  isManaging: boolean;
  /** By `entryKey`. Only those count that the list shows. */
  ticked: ReadonlySet<string>;
  isBulkDialogOpen: boolean;
  isTrashOpen: boolean;
}

/** A workspace with what is derived from it, which is so worked out once for each change. */
export const withLists = (workspace: PreparationWorkspace) => ({
  workspace,
  lists: sortIntoLists(workspace),
  cardsBySource: cardsBySource(workspace.candidates),
});

export const NOT_MANAGING = { isManaging: false, ticked: new Set<string>(), isBulkDialogOpen: false };
export const NOTHING_UNSAVED = { isDetailUnsaved: false, isCaptureUnsaved: false, isCaptureBusy: false };
const UNSAVED_QUESTION = "当前内容尚未保存，确定放弃修改吗？";

export const hasUnsaved = (state: PreparationState) =>
  state.isDetailUnsaved || state.isCaptureUnsaved || state.isCaptureBusy;

export const visibleEntries = (state: Pick<PreparationState, "lists" | "stage" | "search">) =>
  matchingEntries(state.lists[state.stage], state.search);

/** Out of the list, a job would be out of sight just when its cards are there. */
export const justDoneEntries = ({
  lists,
  stage,
  search,
  endedJobs,
}: Pick<PreparationState, "lists" | "stage" | "search" | "endedJobs">) =>
  stage === "organizing" && !search
    ? lists.history.filter(({ kind, id }) => kind === "job" && endedJobs.includes(id))
    : [];

export const selectedSourceRow = ({ workspace, sourceId }: PreparationState) =>
  sourceId ? workspace.sources.find(({ id }) => id === sourceId) : undefined;

/** What others move to the trash stays on show while something that was typed into it is unsaved. */
const isGone = (record: { deleted_at?: string | null } | undefined, { isDetailUnsaved }: PreparationState) =>
  !!record?.deleted_at && !isDetailUnsaved;

export function shownCard(state: PreparationState) {
  const card = state.workspace.candidates.find(({ id }) => id === state.cardId);
  return isGone(card, state) ? undefined : card;
}

/** How an extraction ended is told above its card until that has gone on to another stage. */
export function shownOutcome(state: PreparationState) {
  const card = shownCard(state);
  return card && placeOfCard(card).stage !== state.stage ? "" : state.outcome;
}

/** The selected source with as much of its texts as has come. */
export function shownSource(state: PreparationState) {
  const { sourceId, fullSource, sourceBeginning } = state;
  const row = selectedSourceRow(state);
  if (isGone(row, state)) return undefined;
  return [fullSource, sourceBeginning].find((source) => source?.id === sourceId) ?? row;
}

/** The state, and what all parts of the store do with it. */
export function createPage(services: PageServices) {
  const store = createStore<PreparationState>(() => ({
    ...withLists({ sources: [], candidates: [], jobs: [] }),
    ...NOTHING_UNSAVED,
    ...NOT_MANAGING,
    bases: [],
    isLoading: true,
    loadError: "",
    stage: "inbox",
    search: "",
    query: "",
    outcome: "",
    detailGeneration: 0,
    sourceError: "",
    endedJobs: [],
    isCaptureOpen: false,
    isTrashOpen: false,
  }));
  const { getState, setState } = store;
  const report = (error: unknown) => void services.toast.error(messageOf(error, ACTION_FAILED));
  const openEditors = new Set<() => void>();

  /** Once the user has agreed to lose what the open editors hold, it does not come back at the next opening. */
  function forgetTyped() {
    for (const forget of openEditors) forget();
  }

  return {
    ...store,
    ...services,
    report,
    /** False once the page is closed: a late answer must not lead the user back to it. */
    isOpen: false,

    forgetTyped,
    /** `forget` drops what an editor keeps for the case that the page ends without a word. Gives the way to stop. */
    whenForgotten(forget: () => void) {
      openEditors.add(forget);
      return () => void openEditors.delete(forget);
    },

    /** Asks when something is unsaved; after a yes nothing counts as unsaved. */
    mayDiscard() {
      if (!hasUnsaved(getState())) return true;
      if (!window.confirm(UNSAVED_QUESTION)) return false;
      setState(NOTHING_UNSAVED);
      forgetTyped();
      return true;
    },

    async runAction(action: PreparationState["action"], work: () => Promise<void>) {
      if (getState().action) return;
      setState({ action });
      await work().catch(report);
      setState({ action: undefined });
    },
  };
}

export type Page = ReturnType<typeof createPage>;
