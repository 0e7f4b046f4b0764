/*
 * Turns ticks into one trash request for the current stage, and brings single entries back. Ticks
 * are kept as entry keys and matched against the visible list when they are used. Server answers
 * go through `takeChanges()`, which shows them at once and loads again, while `runAction()` lets
 * one action run at a time and reports failures.
 */
import type { PreparationChanges } from "common/knowledge";
import { knowledgePreparationApi } from "@/core/api";
import { queryOf } from "../rules/address";
import { ENTRY_KIND_LABELS } from "../rules/labels";
import { BULK_LIMIT, entryKey, type PreparationEntry, type Stage } from "../rules/stages";
import type { Navigation } from "./navigation";
import { NOT_MANAGING, type Page, type PreparationState, visibleEntries } from "./page";
import type { Workspace } from "./workspace";

const NOUNS = { inbox: "份资料", pending: "张卡片", organizing: "项记录", history: "项记录" };

/**
 * Keys whose entry has left the list are passed over, so stale ticks do no harm.
 */
export const tickedAmong = (entries: PreparationEntry[], ticked: PreparationState["ticked"]) =>
  ticked.size > 0 ? entries.filter((entry) => ticked.has(entryKey(entry))) : [];

export const mayTrash = (count: number) => count > 0 && count <= BULK_LIMIT;

function sendToTrash(stage: Stage, entries: PreparationEntry[]) {
  const idsOf = (kind: PreparationEntry["kind"]) =>
    entries.filter((entry) => entry.kind === kind).map(({ id }) => id);
  if (stage === "inbox") return knowledgePreparationApi.trashSources(idsOf("source"));
  if (stage === "pending") return knowledgePreparationApi.trashCandidates(idsOf("card"));
  if (stage === "organizing") return knowledgePreparationApi.trashJobs(idsOf("job"));
  // History mixes cards and jobs, so both kinds go in one request.
  return knowledgePreparationApi.trashItems({ candidate_ids: idsOf("card"), job_ids: idsOf("job") });
}

/**
 * Wraps the one restored record in the shape of a change, ready for merging.
 */
async function restore({ kind, id }: PreparationEntry): Promise<Partial<PreparationChanges>> {
  if (kind === "source") return { sources: [await knowledgePreparationApi.trashSource(id, true)] };
  if (kind === "card") return { candidates: [await knowledgePreparationApi.trashCandidate(id, true)] };
  return { jobs: [await knowledgePreparationApi.trashJob(id, true)] };
}

/** Ticking entries, moving them to the trash, and the way back. */
export function createTrash(page: Page, workspace: Workspace, navigation: Navigation) {
  const { getState, setState } = page;

  return {
    // A new search changes what is visible, so earlier ticks are dropped rather than kept out of
    // sight.
    setSearch: (search: string) => setState({ search, ticked: NOT_MANAGING.ticked }),

    toggleManaging() {
      const { isManaging, detailGeneration } = getState();
      if (isManaging) setState(NOT_MANAGING);
      else if (page.mayDiscard())
        setState({ ...NOT_MANAGING, isManaging: true, detailGeneration: detailGeneration + 1 });
    },

    tick(entries: PreparationEntry[], isTicked: boolean) {
      // Copied, never changed in place: the initial set is shared through `NOT_MANAGING`, and
      // subscribers need a new object to notice.
      const ticked = new Set(getState().ticked);
      for (const entry of entries) ticked[isTicked ? "add" : "delete"](entryKey(entry));
      setState({ ticked });
    },

    openBulkDialog() {
      if (page.mayDiscard()) setState({ isBulkDialogOpen: true });
    },

    async trashSelectedEntries() {
      const state = getState();
      // Read before the request, so the comparison and the toast below refer to the moment of
      // sending.
      const { stage, sourceId, cardId } = state;
      const entries = tickedAmong(visibleEntries(state), state.ticked);
      // The question comes last, so nobody is asked to give up input for a request that would not
      // be sent.
      if (state.action || !mayTrash(entries.length) || !page.mayDiscard()) return;
      await page.runAction("bulk-trash", async () => {
        // If this throws, the lines below are skipped and ticks and dialog stay for another try.
        workspace.takeChanges(await sendToTrash(stage, entries));
        // Ended first: while it runs, the address is held still.
        setState({ ...NOT_MANAGING, action: undefined });
        // Leaves the address alone unless the open source or card was among those moved.
        if (
          entries.some(
            ({ kind, id }) => (kind === "source" && id === sourceId) || (kind === "card" && id === cardId),
          )
        )
          navigation.goTo(queryOf({ stage }), { replace: true });
        page.toast.success(`已将 ${entries.length} ${NOUNS[stage]}移入回收站`);
      });
    },

    restoreTrashEntry: (entry: PreparationEntry) =>
      page.runAction("restore", async () => {
        workspace.takeChanges(await restore(entry));
        page.toast.success(`${ENTRY_KIND_LABELS[entry.kind]}已恢复`);
      }),
  };
}
