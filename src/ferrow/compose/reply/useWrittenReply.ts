/*
 * Decides what a reply opens with: the draft named in the address, a draft found in the thread, or
 * nothing. A message found in the thread is first matched to its draft id, under which the draft
 * is then loaded. The hook reports through `isReady` when that search is settled or has lasted too
 * long, and `read` works out the content only when it is called.
 */
import { useQuery } from "@tanstack/react-query";
import type { MailMessage } from "common/webmail";
import { useEffect, useState } from "react";
import { type ReplyMode, useAddressKey } from "../../core/address";
import { useHiddenDraftIds } from "../../core/data/hidden-drafts";
import { useOpenThread } from "../../core/data/thread";
import { useRpc } from "../../core/rpc";
import { findReplyDraft } from "../reply-rules/drafts";
import { useEmailAliases } from "../useEmailAliases";
import { useStartingDraft } from "../useStartingDraft";
import { startFromDraft, startFromMessage } from "./reply-start";

/** How long a reply waits for what it can do without. */
const PATIENCE_MS = 1500;

/**
 * Turns true once, PATIENCE_MS after mounting, and stays so.
 */
function useIsImpatient() {
  const [isImpatient, setImpatient] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setImpatient(true), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, []);
  return isImpatient;
}

/** Looks for the draft to go on with: the one in the address, else one of the thread that answers this message. */
export function useWrittenReply(answered: MailMessage, mode: ReplyMode) {
  const namedId = useAddressKey("draftId");
  const { data: thread, drafts, query } = useOpenThread();
  const hiddenIds = useHiddenDraftIds();
  const messages = thread?.messages ?? [];
  const candidates = [...messages, ...drafts.filter(({ id }) => !hiddenIds.includes(id))];
  // A named draft makes the search needless, and the undefined result also keeps the query below
  // from running.
  const resumable = namedId
    ? undefined
    : findReplyDraft(candidates, answered, mode, answered === messages.at(-1));

  const options = { staleTime: 30_000, enabled: resumable !== undefined };
  const links = useQuery(useRpc().drafts.forThread.queryOptions({ threadId: answered.threadId }, options));
  // The thread knows a draft by its message id, while loading needs the draft id, so this stays
  // undefined until the links have come.
  const resumableId = links.data?.find(({ messageId }) => messageId === resumable?.id)?.draftId;
  const { draft, failure, isLoading, retry } = useStartingDraft(namedId ?? resumableId);

  // `isFetching` is true for a refetch as well, so a cached thread is not relied on while a newer
  // one may bring a draft.
  const isUnsure = !namedId && (query.isFetching || (resumable !== undefined && links.isFetching));
  const [lacksAliases, isImpatient] = [useEmailAliases(answered.connectionId).isPending, useIsImpatient()];
  // Only a draft named in the address can fail the reply. One that was merely found gives way to
  // its message, or to a fresh start.
  const hasFailed = Boolean(namedId && failure);

  function read() {
    if (draft) return startFromDraft(draft, answered);
    // Without its files and pictures it would be saved over the draft that has them.
    const isWhole = resumable?.attachments.length === 0 && !/"cid:/.test(resumable.decodedBody);
    if (resumableId && isWhole) return startFromMessage(resumableId, resumable, answered);
    return undefined;
  }

  return {
    isReady: !hasFailed && !isLoading && (isImpatient || !(isUnsure || lacksAliases)),
    hasFailed,
    retry,
    read,
  };
}
