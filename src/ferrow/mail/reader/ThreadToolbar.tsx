import type { MailThread } from "common/webmail";
import { Archive, ChevronDown, ChevronUp, Forward, Reply, ReplyAll, Star, Trash2 } from "lucide-react";
import { classes } from "@/core/ui/classes";
import { type MoveDestination, useOptimisticThreadState } from "../../core/actions/optimistic-state";
import { useOptimisticActions } from "../../core/actions/useOptimisticActions";
import { openReply } from "../../core/address";
import { messages } from "../../locales";
import type { ThreadNavigation } from "../thread-navigation";
import { LazyReplyComposer } from "./LazyReplyComposer";
import { MoreActions } from "./MoreActions";
import { ThreadNotesButton } from "./notes/ThreadNotesButton";
import { ThreadActionButton } from "./ThreadActionButton";
import { useReaderFolder } from "./useReaderFolder";

interface ThreadToolbarProps {
  threadId: string;
  thread: MailThread;
  navigation: ThreadNavigation;
}

function StarButton({ threadId, thread }: Omit<ThreadToolbarProps, "navigation">) {
  const { optimisticToggleStar } = useOptimisticActions();
  const { optimisticStarred } = useOptimisticThreadState(threadId);
  const isStarred = optimisticStarred ?? thread.latest.tags.some(({ name }) => name === "STARRED");
  return (
    <ThreadActionButton
      label={messages[isStarred ? "common.threadDisplay.unstar" : "common.threadDisplay.star"]()}
      aria-pressed={isStarred}
      className="not-hover:bg-transparent"
      onClick={() => optimisticToggleStar([threadId], !isStarred)}
    >
      <Star className={classes(isStarred && "fill-amber-400 text-amber-500")} />
    </ThreadActionButton>
  );
}

/**
 * Leaves its right end to the page's own buttons. On a phone the ways to answer take a second row, and in a narrow pane
 * what puts the thread away.
 */
export function ThreadToolbar({ threadId, thread, navigation }: ThreadToolbarProps) {
  const folder = useReaderFolder();
  const { optimisticMoveThreadsTo } = useOptimisticActions();
  const latestId = thread.latest.id;

  function move(destination: MoveDestination) {
    optimisticMoveThreadsTo([threadId], folder, destination);
    navigation.next();
  }

  return (
    <div className="relative flex min-h-12 shrink-0 flex-wrap items-center justify-end border-line border-b py-0.5 pr-24 pl-1 md:py-1.5 md:pr-20 md:pl-3">
      <ThreadActionButton
        label="Previous email"
        disabled={!navigation.hasPrevious}
        onClick={navigation.previous}
      >
        <ChevronUp />
      </ThreadActionButton>
      <ThreadActionButton label="Next email" className="mr-auto" onClick={navigation.next}>
        <ChevronDown />
      </ThreadActionButton>
      <div className="flex max-md:order-last max-md:w-full" onPointerEnter={LazyReplyComposer.prefetch}>
        <ThreadActionButton
          label={messages["common.mail.reply"]()}
          onClick={() => openReply("reply", latestId)}
        >
          <Reply />
        </ThreadActionButton>
        <ThreadActionButton
          label={messages["common.mail.forward"]()}
          onClick={() => openReply("forward", latestId)}
        >
          <Forward />
        </ThreadActionButton>
        <ThreadActionButton
          label={messages["common.threadDisplay.replyAll"]()}
          className="max-md:aspect-auto max-md:px-3"
          onClick={() => openReply("replyAll", latestId)}
        >
          <ReplyAll />
          <span className="font-normal md:hidden">{messages["common.threadDisplay.replyAll"]()}</span>
        </ThreadActionButton>
        <ThreadNotesButton key={threadId} threadId={threadId} />
      </div>
      <div className="flex">
        <StarButton threadId={threadId} thread={thread} />
        <ThreadActionButton
          label={messages["common.threadDisplay.archive"]()}
          onClick={() => move("archive")}
        >
          <Archive />
        </ThreadActionButton>
        {folder !== "bin" && (
          <ThreadActionButton label={messages["common.mail.moveToBin"]()} onClick={() => move("bin")}>
            <Trash2 />
          </ThreadActionButton>
        )}
        <MoreActions threadId={threadId} thread={thread} onMove={move} />
      </div>
    </div>
  );
}
