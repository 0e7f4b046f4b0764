import { useQuery } from "@tanstack/react-query";
import { useEffect } from "react";
import { useRpc } from "../../core/rpc";
import { useComposer, useComposerState } from "../state/context";

/** Whoever has the mail open in another window is to know that it has gone. */
export function SentNotice() {
  const { learnSent } = useComposer();
  const id = useComposerState(({ draftId }) => draftId);
  const isSending = useComposerState((state) => state.isSending);
  // Beside the news of the last try, that of an earlier one would only confuse.
  const isNews = useComposerState((state) => state.isSent && state.sendFailure === undefined);
  const options = { enabled: id !== undefined && !isSending };
  const { data: hasGone } = useQuery(useRpc().drafts.isSent.queryOptions({ id: id ?? "" }, options));
  useEffect(() => {
    if (hasGone && !isSending) learnSent();
  }, [hasGone, isSending, learnSent]);
  if (!isNews || isSending) return null;
  return (
    <p role="status" className="shrink-0 bg-warning-soft px-3 py-2 text-sm text-warning">
      This message has already been sent. What you write now is kept as a new draft.
    </p>
  );
}
