import { useIsFetching } from "@tanstack/react-query";
import type { MailMessage, MailThread } from "common/webmail";
import { useEffect, useRef } from "react";
import { classes } from "@/core/ui/classes";
import { readAddressKey, useAddressKey } from "../../core/address";
import { ThreadDraftCard } from "./drafts/ThreadDraftCard";
import { useThreadDrafts } from "./drafts/useThreadDrafts";
import { LazyReplyComposer } from "./LazyReplyComposer";
import { MessageDisplay } from "./message/MessageDisplay";
import { ThreadHeading } from "./ThreadHeading";

const LONG_THREAD = 5;
/** Or every key typed in a reply pays for all the messages above it. The height is that of a folded one. */
const SKIPPED_OFF_SCREEN = "[contain-intrinsic-size:auto_66px] [content-visibility:auto]";

/** Waits for the messages to unfold. Returns what calls it off. */
function scrollSoon(id: string, block: ScrollLogicalPosition, onScroll?: () => void) {
  const timer = setTimeout(() => {
    document.getElementById(id)?.scrollIntoView({ behavior: "smooth", block });
    onScroll?.();
  }, 100);
  return () => clearTimeout(timer);
}

/** Once for each message, when its body is there: before that the pane is too short to scroll that far. */
function useScrollToLatest(messageId: string | undefined) {
  const isLoading = useIsFetching({ queryKey: ["email-content", messageId] }) > 0;
  const shownId = useRef<string>(undefined);
  useEffect(() => {
    if (!messageId || isLoading || shownId.current === messageId || readAddressKey("mode")) return;
    return scrollSoon(`mail-${messageId}`, "start", () => {
      shownId.current = messageId;
    });
  }, [messageId, isLoading]);
}

/** The message that the open reply answers. */
export function useAnsweredId() {
  const [mode, activeReplyId] = [useAddressKey("mode"), useAddressKey("activeReplyId")];
  return mode ? activeReplyId : null;
}

interface ThreadMessageListProps {
  threadId: string;
  /** Without its drafts. */
  thread: MailThread;
  drafts: MailMessage[];
  /** The message whose reply stands below the list. */
  dockedId: string | null;
}

export function ThreadMessageList({ threadId, thread, drafts, dockedId }: ThreadMessageListProps) {
  const { draftsByAnchor, draftIds, draftIdsLoading } = useThreadDrafts(threadId, thread.messages, drafts);
  const answeredId = useAnsweredId();
  const lastId = thread.messages.at(-1)?.id;
  useScrollToLatest(thread.totalReplies > LONG_THREAD ? lastId : undefined);

  useEffect(() => {
    const box = answeredId && document.getElementById(`reply-composer-${answeredId}`);
    if (!box) return;
    let callOff: (() => void) | undefined;
    // The composer takes its room only when its code and its draft have arrived.
    const growth = new ResizeObserver(() => {
      callOff?.();
      callOff =
        answeredId === dockedId
          ? scrollSoon(`thread-message-${answeredId}`, "end")
          : scrollSoon(box.id, "nearest");
      if (box.querySelector("[data-composer]")) growth.disconnect();
    });
    growth.observe(box);
    return () => {
      growth.disconnect();
      callOff?.();
    };
  }, [answeredId, dockedId]);

  return (
    <div className="mx-auto max-w-240 pb-16">
      <ThreadHeading threadId={threadId} thread={thread} />
      {thread.messages.map((message) => (
        <div
          key={message.id}
          id={`thread-message-${message.id}`}
          className={classes(
            "flow-root border-line border-t",
            message.id !== lastId && message.id !== answeredId && SKIPPED_OFF_SCREEN,
          )}
        >
          <MessageDisplay message={message} latestId={thread.latest.id} />
          {draftsByAnchor.get(message.id)?.map((draft) => (
            <ThreadDraftCard
              key={draft.id}
              draft={draft}
              draftId={draftIds.get(draft.id)}
              draftIdsLoading={draftIdsLoading}
              anchorMessageId={message.id}
            />
          ))}
          {message.id === answeredId && message.id !== dockedId && (
            <div
              id={`reply-composer-${message.id}`}
              data-inline-reply={message.id}
              className="min-h-48 px-2 pb-4 md:px-6"
            >
              <LazyReplyComposer messageId={message.id} />
            </div>
          )}
        </div>
      ))}
    </div>
  );
}
