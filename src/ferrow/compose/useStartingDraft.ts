import type { MailDraft } from "common/webmail";
import { useState } from "react";
import { useDraft } from "../core/data/thread";

/**
 * A draft as it is now, read once. A cached copy that is being replaced is not good enough, since writing on from it
 * would save old text over new. Later saves do not fetch it again, with all its files.
 */
export function useStartingDraft(draftId: string | null | undefined) {
  const [draft, setDraft] = useState<MailDraft>();
  const { data, isFetching, error, refetch } = useDraft(draft ? null : draftId);
  if (!draft && draftId && data && !isFetching && !error) setDraft(data);
  const failure = draftId && !draft && !isFetching ? error : null;
  return { draft, failure, isLoading: Boolean(draftId) && !draft && !failure, retry: () => refetch() };
}
