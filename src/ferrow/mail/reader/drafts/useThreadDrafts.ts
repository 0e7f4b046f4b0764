import { useQuery } from "@tanstack/react-query";
import type { MailMessage } from "common/webmail";
import { useEffect, useRef } from "react";
import { useAddressKey } from "../../../core/address";
import { useRpc } from "../../../core/rpc";
import { groupDraftsByAnchor } from "./draft-rules";

/** For a component that lives as long as its thread is open. */
export function useThreadDrafts(threadId: string, messages: MailMessage[], drafts: MailMessage[]) {
  const options = { enabled: drafts.length > 0, staleTime: 30_000 };
  const { data, isLoading, refetch } = useQuery(
    useRpc().drafts.forThread.queryOptions({ threadId }, options),
  );
  const draftIds = new Map(data?.map(({ messageId, draftId }) => [messageId, draftId]));

  const ids = drafts.map(({ id }) => id).join(",");
  const knownIds = useRef(ids);
  useEffect(() => {
    if (ids && ids !== knownIds.current) refetch();
    knownIds.current = ids;
  }, [ids, refetch]);

  // While a reply is open, a draft whose id is not known yet may be the very one that it edits.
  const [mode, openDraftId] = [useAddressKey("mode"), useAddressKey("draftId")];
  const shown = mode
    ? drafts.filter(({ id }) => draftIds.has(id) && draftIds.get(id) !== openDraftId)
    : drafts;
  return { draftsByAnchor: groupDraftsByAnchor(messages, shown), draftIds, draftIdsLoading: isLoading };
}
