import { useEffect, useLayoutEffect } from "react";
import { useAddressKey } from "../../core/address";
import { useAnimationsSetting } from "../../core/data/settings";
import { useThread } from "../../core/data/thread";
import type { ThreadNavigation } from "../thread-navigation";
import { LazyReplyComposer } from "./LazyReplyComposer";
import { NoThread } from "./NoThread";
import { markThreadOpenData, markThreadOpenFromUrl } from "./open-timing";
import { Slide, withSlideDirection } from "./Slide";
import { ThreadLoadError } from "./ThreadLoadError";
import { ThreadMessageList, useAnsweredId } from "./ThreadMessageList";
import { ThreadSkeleton } from "./ThreadSkeleton";
import { ThreadToolbar } from "./ThreadToolbar";
import { threadLoadState } from "./threadLoadState";
import { useReaderKeys } from "./useReaderKeys";

/** A reply to the last message stays in view while the thread scrolls. */
function DockedReply({ lastId }: { lastId: string | undefined }) {
  if (useAnsweredId() !== lastId || !lastId) return null;
  return (
    <div id={`reply-composer-${lastId}`} className="max-h-3/5 shrink-0 overflow-y-auto border-line border-t">
      <div className="mx-auto max-w-240 p-2 md:px-6 md:py-3">
        <LazyReplyComposer key={lastId} messageId={lastId} />
      </div>
    </div>
  );
}

function OpenThread({ threadId, navigation }: { threadId: string; navigation: ThreadNavigation }) {
  const { data: thread, drafts, query } = useThread(threadId);
  const isAnimated = useAnimationsSetting();
  const hasData = thread !== undefined && thread.messages.length + drafts.length > 0;
  useReaderKeys(navigation);
  useLayoutEffect(() => markThreadOpenFromUrl(threadId), [threadId]);
  useEffect(() => (hasData ? markThreadOpenData(threadId) : undefined), [threadId, hasData]);

  if (!hasData) {
    const { isFetching, isError, isPending } = query;
    const state = threadLoadState({ hasData, isFetching, isError, isPending });
    if (state === "loading") return <ThreadSkeleton />;
    return (
      <div className="m-auto">
        <ThreadLoadError unavailable={state === "unavailable"} onRetry={query.refetch} />
      </div>
    );
  }
  return (
    <>
      <ThreadToolbar threadId={threadId} thread={thread} navigation={navigation} />
      <div className="relative min-h-0 flex-1 overflow-hidden">
        <Slide key={threadId} isAnimated={isAnimated}>
          <ThreadMessageList threadId={threadId} thread={thread} drafts={drafts} />
        </Slide>
      </div>
      <DockedReply lastId={thread.messages.at(-1)?.id} />
    </>
  );
}

/** The reader: shows the thread that the address names. */
export function ThreadDisplay({ navigation }: { navigation: ThreadNavigation }) {
  const threadId = useAddressKey("threadId");
  return (
    <div className="flex h-full min-w-0 flex-col bg-page">
      {threadId ? (
        <OpenThread threadId={threadId} navigation={withSlideDirection(navigation)} />
      ) : (
        <NoThread />
      )}
    </div>
  );
}
