/*
 * Loads official data into the state and extends reviews page by page. loadMoreReviews repeats the
 * last input with the cursor of the shown answer, so loadOfficialData must have run first. Only
 * the latest request may write its result.
 */
import type { ReadingOfficialKind } from "common/reading";
import { readingWorkspaceApi } from "@/core/api";
import { createLatest } from "@/core/async";
import { mergeOfficialData, nextReviewCursor, type Official, objectOf } from "../rules/official";
import { type Ground, readingErrorText } from "./state";

/** The one answer of WeRead's public data that is shown: statistics, or what other readers say. */
export function createOfficial({ getState, setState }: Ground, onFailure: (error: unknown) => void) {
  const latest = createLatest();
  let lastInput: Official = {};

  async function loadOfficialData(kind: ReadingOfficialKind, input: Official, shown: Official | null = null) {
    const isLatest = latest.begin();
    lastInput = input;
    // When a page is being added, the shown reviews stay in place, cursor included, so a failed
    // load can be tried again.
    setState({ officialData: shown, officialError: "", officialLoading: true });
    try {
      const data = objectOf((await readingWorkspaceApi.official(kind, input)).data);
      // The first page has no maxIdx and counts from 0. Other kinds have no further pages.
      const next_cursor = kind === "reviews" ? nextReviewCursor(data, Number(input.maxIdx ?? 0)) : null;
      const officialData = { ...(shown ? mergeOfficialData(shown, data) : data), next_cursor };
      if (isLatest()) setState({ officialData, officialLoading: false });
    } catch (error) {
      if (isLatest()) setState({ officialError: readingErrorText(error), officialLoading: false });
      // Called for a superseded request too, unlike the state change above.
      onFailure(error);
    }
  }

  return {
    loadOfficialData,
    async loadMoreReviews() {
      const shown = getState().officialData;
      if (!shown?.next_cursor) return;
      const input = { ...lastInput, maxIdx: shown.next_cursor, synckey: shown.synckey ?? 0 };
      await loadOfficialData("reviews", input, shown);
    },
    resetOfficialData() {
      // Cancelling first keeps a late answer from filling the state again.
      latest.cancel();
      setState({ officialData: null, officialError: "", officialLoading: false });
    },
  };
}
