/*
 * Puts sources, cards and jobs into one workspace for a user, whole or only what has changed since
 * a named state, and moves them into the trash and back. Reading and trashing both end in listOf,
 * which takes a filter, so a client gets records of the same shape either way. Trashing also
 * cancels the open jobs that depend on the chosen records, within the same transaction.
 */
import type { LegacyImport, PreparationChanges, PreparationWorkspace } from "common/knowledge";
import type { z } from "zod";
import type { Backend } from "../core/backend";
import type { Collection, Stored } from "../core/data";
import type { selectionBody } from "./bodies";
import { createCards } from "./cards";
import { createPreparationJobs, showJob } from "./jobs";
import { QUIETLY, type StoredSource } from "./records";
import { createSources, sourceRow } from "./sources";
import { statesOf } from "./statesOf";

type Selection = z.output<typeof selectionBody>;
type Trashable = Stored & { deleted_at: string | null };

/**
 * A collection item goes before a base. Source 7 with item 3 gives the legacy id "3" and the
 * entity id 7; with only a base, both are 7. The empty list vanishes in the callers' flatMap.
 */
function importOf({ id, collection_item_id, base_id }: StoredSource): LegacyImport | [] {
  if (collection_item_id) return { kind: "collection", legacy_id: `${collection_item_id}`, entity_id: id };
  return base_id ? { kind: "source", legacy_id: `${id}`, entity_id: id } : [];
}

/** Sources, cards and jobs together: their list and their trash. */
export function createWorkspace(backend: Backend) {
  const sources = createSources(backend);
  const cards = createCards(backend);
  const jobs = createPreparationJobs(backend);

  /** `isWanted` also gets what was worked out from other records. */
  function listOf(
    user: number,
    isWanted: (record: Stored, workedOut?: unknown) => boolean = () => true,
  ): PreparationChanges {
    const newestFirst = <T extends Stored>(kind: Collection<T>) => kind.list(user).toReversed();
    return {
      sources: newestFirst(sources.sources)
        .filter((source) => isWanted(source))
        .map(sourceRow),
      candidates: newestFirst(cards.cards).flatMap((card) => {
        // Stale reasons and related pages come from other records, so they can change while the
        // card itself does not. The filter gets them too, or such a change would be missed.
        const shown = cards.show(user, card);
        return isWanted(card, [shown.stale_reasons, shown.related_pages]) ? shown : [];
      }),
      jobs: newestFirst(jobs.jobs)
        .filter((job) => isWanted(job))
        .map(showJob),
    };
  }

  return {
    show: (user: number): PreparationWorkspace => ({
      ...listOf(user),
      imports: sources.sources.list(user).flatMap(importOf),
    }),

    /** What has changed since a state that the client names, or everything. */
    showSince(user: number, name: string): PreparationWorkspace {
      const states = statesOf(backend);
      // Without a number for the name, the answer leaves out since, and the client can tell that
      // it doesn't build on the state it named.
      const since = states.numberOf(name);
      const isNews = (record: Stored, workedOut?: unknown) => states.isAfter(since, record, workedOut);
      return {
        ...listOf(user, isNews),
        imports: sources.sources
          .list(user)
          .filter((source) => isNews(source))
          .flatMap(importOf),
        state: states.name(),
        since: since ? name : undefined,
      };
    },

    /** Into the trash, or out of it, which runs nothing again. Gives every record that it has changed. */
    trash(
      user: number,
      { source_ids = [], candidate_ids = [], job_ids = [] }: Partial<Selection>,
      restore = false,
    ) {
      // Every record is looked up for this user before anything is written.
      const chosen: [Pick<Collection<Trashable>, "update">, Trashable[]][] = [
        [sources.sources, source_ids.map((id) => sources.find(user, id))],
        [cards.cards, candidate_ids.map((id) => cards.find(user, id))],
        [jobs.jobs, job_ids.map((id) => jobs.find(user, id))],
      ];
      // Ids are unique over all kinds.
      const ids = new Set([...source_ids, ...candidate_ids, ...job_ids]);
      // With source 4 going into the trash, an open job over sources 4 and 9 is cancelled.
      // Restoring cancels nothing.
      const cancelled = (restore ? [] : jobs.openJobs(user)).filter((job) =>
        [job.id, job.candidate_id ?? 0, ...job.source_ids].some((id) => ids.has(id)),
      );
      // One time for the whole selection, taken once.
      const deleted_at = restore ? null : backend.clock.now().toISOString();
      backend.data.transaction(() => {
        for (const job of cancelled) {
          jobs.cancel(user, job);
          // A cancelled job and its card may look different now, so they join the answer. They
          // don't go into the trash themselves, as only the chosen records get deleted_at below.
          ids.add(job.id).add(job.candidate_id ?? 0);
        }
        for (const [kind, records] of chosen)
          for (const { id } of records) kind.update(user, id, { deleted_at }, QUIETLY);
      });
      // Read after the transaction, so the list shows the new state.
      return listOf(user, ({ id }) => ids.has(id));
    },
  };
}
