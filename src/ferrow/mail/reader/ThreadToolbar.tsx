import type { MailThread } from "common/webmail";
import { Archive, ChevronDown, ChevronUp, Forward, Reply, ReplyAll, Star, Trash2 } from "lucide-react";
import { useState } from "react";
import { classes } from "@/core/ui/classes";
import { useIsMobile } from "@/core/ui/viewport";
import type { MoveDestination } from "../../core/actions/optimistic-state";
import { useOptimisticActions } from "../../core/actions/useOptimisticActions";
import { openReply } from "../../core/address";
import { messages } from "../../locales";
import type { ThreadNavigation } from "../thread-navigation";
import { LazyReplyComposer } from "./LazyReplyComposer";
import { MoreActions } from "./MoreActions";
import { ThreadNotesButton } from "./notes/ThreadNotesButton";
import { ThreadActionButton } from "./ThreadActionButton";
import { useReaderFolder } from "./useReaderFolder";
import { useStar } from "./useStar";

interface ThreadToolbarProps {
  threadId: string;
  thread: MailThread;
  navigation: ThreadNavigation;
}

function StarButton({ threadId, thread }: Omit<ThreadToolbarProps, "navigation">) {
  const { isStarred, label, toggle } = useStar(threadId, thread);
  return (
    <ThreadActionButton
      label={label}
      aria-pressed={isStarred}
      className="not-hover:bg-transparent"
      onClick={toggle}
    >
      <Star className={classes(isStarred && "fill-amber-400 text-amber-500")} />
    </ThreadActionButton>
  );
}

/**
 * Leaves room for the page's own buttons. On a phone it is one row, and the menu holds what finds no place in it; in a
 * narrow pane what puts the thread away takes a second one.
 */
export function ThreadToolbar({ threadId, thread, navigation }: ThreadToolbarProps) {
  const folder = useReaderFolder();
  const isNarrow = useIsMobile();
  const { optimisticMoveThreadsTo } = useOptimisticActions();
  const latestId = thread.latest.id;
  const [notesShownOf, setNotesShownOf] = useState<string>();
  if (notesShownOf && notesShownOf !== threadId) setNotesShownOf(undefined);
  const showNotes = (isShown: boolean) => setNotesShownOf(isShown ? threadId : undefined);

  function move(destination: MoveDestination) {
    optimisticMoveThreadsTo([threadId], folder, destination);
    navigation.next();
  }

  return (
    <div className="relative flex min-h-12 shrink-0 flex-wrap items-center justify-end border-line border-b pr-1 pl-12 md:py-1.5 md:pr-20 md:pl-3">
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
      <div className="flex" onPointerEnter={LazyReplyComposer.prefetch}>
        <ThreadActionButton
          label={messages["common.mail.reply"]()}
          onClick={() => openReply("reply", latestId)}
        >
          <Reply />
        </ThreadActionButton>
        {!isNarrow && (
          <>
            <ThreadActionButton
              label={messages["common.mail.forward"]()}
              onClick={() => openReply("forward", latestId)}
            >
              <Forward />
            </ThreadActionButton>
            <ThreadActionButton
              label={messages["common.threadDisplay.replyAll"]()}
              onClick={() => openReply("replyAll", latestId)}
            >
              <ReplyAll />
            </ThreadActionButton>
          </>
        )}
        <ThreadNotesButton
          key={threadId}
          threadId={threadId}
          isOpen={notesShownOf === threadId}
          onToggle={showNotes}
        />
      </div>
      <div className="flex">
        {!isNarrow && <StarButton threadId={threadId} thread={thread} />}
        {/* These stay for the next mail, which the second half of a double click would put away, too. */}
        <ThreadActionButton
          label={messages["common.threadDisplay.archive"]()}
          data-control={threadId}
          onClick={() => move("archive")}
        >
          <Archive />
        </ThreadActionButton>
        {folder !== "bin" && (
          <ThreadActionButton
            label={messages["common.mail.moveToBin"]()}
            data-control={threadId}
            onClick={() => move("bin")}
          >
            <Trash2 />
          </ThreadActionButton>
        )}
        <MoreActions
          threadId={threadId}
          thread={thread}
          onMove={move}
          onShowNotes={isNarrow ? () => showNotes(true) : undefined}
        />
      </div>
    </div>
  );
}
