/*
 * Shows a saved draft, or a reply suggested by Ferrow, as a card within its thread. The whole card
 * opens the draft by setting address keys, and its buttons open or discard it. Pointing at the
 * card or focusing it fetches ahead what the composer needs. Discarding hides the card through the
 * list of hidden drafts, which the card reads on each render.
 */
import { useQueryClient } from "@tanstack/react-query";
import type { MailMessage } from "common/webmail";
import { PenLine, Sparkles } from "lucide-react";
import { useEffect, useMemo } from "react";
import { flushSync } from "react-dom";
import { toast } from "sonner";
import { classes } from "@/core/ui/classes";
import { closeReply, setAddressKeys } from "../../../core/address";
import { HOUR } from "../../../core/data/ages";
import { useHiddenDraftIds } from "../../../core/data/hidden-drafts";
import { Button } from "../../../core/kit/Button";
import { Badge } from "../../../core/kit/display";
import { useRpc } from "../../../core/rpc";
import { formatListDate } from "../../../core/text/dates";
import { LazyReplyComposer } from "../LazyReplyComposer";
import { discardDraftWithUndo } from "./discarding";
import { draftRecipientSummary, draftReplyMode, draftSnippet } from "./draft-rules";

/**
 * Has the same keys as `SUGGESTION`, so that the card can read either through `kind`. From the
 * `md` width up, the buttons lie over the top right corner and are transparent until the card is
 * hovered or holds the focus; the date in that corner turns invisible at the same moment. On
 * narrower screens they stand below the text and share the width.
 */
const DRAFT = {
  name: "Continue draft",
  open: "Continue",
  discard: "Discard",
  badge: (
    <Badge variant="destructive">
      <PenLine className="size-3" />
      Draft
    </Badge>
  ),
  look: "border-line-strong border-dashed hover:bg-panel",
  buttonsLook: "md:absolute md:top-1.5 md:right-2 md:mt-0 md:opacity-0 max-md:*:flex-1",
};

/**
 * Its buttons stay in view at every width, so `buttonsLook` is empty; the card shows no date for
 * it either.
 */
const SUGGESTION = {
  name: "Review suggested reply",
  open: "Review & send",
  discard: "Dismiss",
  badge: (
    <Badge variant="updates">
      <Sparkles className="size-3" />
      Suggested by Ferrow
    </Badge>
  ),
  look: "border-violet/40 hover:bg-violet-soft/40",
  buttonsLook: "",
};

/** Brings what the composer will need, so that opening the draft waits for nothing. */
function useWarmUp(draftId: string | undefined, connectionId: string) {
  const [rpc, queryClient] = [useRpc(), useQueryClient()];
  useEffect(() => {
    // Not every browser has `requestIdleCallback`; without it a timer of 300 ms does the work.
    // Both ways are called off if the card goes before its turn comes.
    if (!globalThis.requestIdleCallback) {
      const timer = setTimeout(LazyReplyComposer.prefetch, 300);
      return () => clearTimeout(timer);
    }
    const idle = requestIdleCallback(LazyReplyComposer.prefetch);
    return () => cancelIdleCallback(idle);
  }, []);
  // Runs at every pointer entry and focus. That is cheap, because `prefetchQuery` asks for nothing
  // while the cached answer is younger than its `staleTime`.
  return () => {
    LazyReplyComposer.prefetch();
    // Without an id there is no draft to ask for, but the composer's code has been requested
    // already.
    if (!draftId) return;
    queryClient.prefetchQuery(rpc.drafts.get.queryOptions({ id: draftId }, { staleTime: HOUR }));
    queryClient.prefetchQuery(rpc.mail.getEmailAliases.queryOptions({ connectionId }, { staleTime: HOUR }));
  };
}

interface ThreadDraftCardProps {
  draft: MailMessage;
  /**
   * The id that the draft calls take, unlike `draft.id`, which is the message's and serves for
   * hiding. It may be undefined while the ids load or when none is known; `draftIdsLoading` tells
   * the two apart.
   */
  draftId: string | undefined;
  draftIdsLoading: boolean;
  /**
   * The message that the card stands under. It becomes `activeReplyId` when the draft is opened.
   */
  anchorMessageId: string;
}

export function ThreadDraftCard({ draft, draftId, draftIdsLoading, anchorMessageId }: ThreadDraftCardProps) {
  const queryClient = useQueryClient();
  const warmUp = useWarmUp(draftId, draft.connectionId);
  const snippet = useMemo(() => draftSnippet(draft), [draft]);
  // Stands below the other hooks, since React needs the same hooks in each render. An undo takes
  // the id off the hidden list, and the card is back.
  if (useHiddenDraftIds().includes(draft.id)) return null;
  const kind = draft.isFerrowSuggestion ? SUGGESTION : DRAFT;
  const recipients = draftRecipientSummary(draft);

  // The button that covers the card stays enabled without a draft id, so a click on it gets an
  // explanation. The small "Continue" or "Review & send" button is disabled in that case.
  function open() {
    if (!draftId) {
      toast.error(
        draftIdsLoading ? "Still loading this draft…" : "Couldn't open this draft. Try again in a moment.",
      );
      return;
    }
    // A composer that is open must go first, or it would save its text over this draft.
    flushSync(closeReply);
    // `flushSync` has rendered the closing by now. Without it React would batch both changes into
    // one render, and the open composer might never be unmounted in between.
    setAddressKeys({ draftId, mode: draftReplyMode(draft), activeReplyId: anchorMessageId });
  }

  return (
    <div
      data-thread-draft={draft.id}
      className={classes(
        "group relative mx-4 mb-4 rounded-lg border p-3 transition-colors md:mx-6",
        kind.look,
      )}
      onPointerEnter={warmUp}
      onFocusCapture={warmUp}
    >
      <button
        type="button"
        aria-label={recipients ? `${kind.name} to ${recipients}` : kind.name}
        className="absolute inset-0 rounded-lg"
        onClick={open}
      />
      <div className="flex items-center gap-2 text-muted text-sm">
        {kind.badge}
        <span className="flex-1 truncate">{recipients ? `to ${recipients}` : <i>No recipients</i>}</span>
        {kind === DRAFT && (
          <time className="text-faint text-xs md:group-focus-within:invisible md:group-hover:invisible">
            {formatListDate(draft.receivedOn)}
          </time>
        )}
      </div>
      <p className="wrap-anywhere mt-2 line-clamp-2">
        {snippet || <i className="text-faint">Empty draft</i>}
      </p>
      <div
        className={classes(
          "pointer-events-none relative mt-3 flex gap-1.5 *:pointer-events-auto md:group-focus-within:opacity-100 md:group-hover:opacity-100",
          kind.buttonsLook,
        )}
      >
        <Button size="xs" disabled={!draftId} onClick={open}>
          {kind.open}
        </Button>
        <Button
          variant="outline"
          size="xs"
          disabled={!draftId}
          onClick={() => draftId && discardDraftWithUndo(draft, draftId, queryClient)}
        >
          {kind.discard}
        </Button>
      </div>
    </div>
  );
}
