import type { MailThread } from "common/webmail";
import { useOptimisticThreadState } from "../../core/actions/optimistic-state";
import { isCategoryLabel, useLabelsByIds } from "../../core/data/labels";
import { Separator } from "../../core/kit/display";
import { subjectText } from "../../core/text/names";
import { CategoryBadges } from "../categories/CategoryBadges";
import { LabelChips } from "../LabelChips";
import { ThreadAttachmentsList } from "./attachments/attachment-lists";
import { ThreadSummaryToggle } from "./summary/ThreadSummaryToggle";

function ThreadTags({ threadId, tags }: { threadId: string; tags: MailThread["latest"]["tags"] }) {
  const { optimisticStarred } = useOptimisticThreadState(threadId);
  const { labels } = useLabelsByIds(tags.map(({ id }) => id));
  const names = tags
    .map(({ name }) => name)
    .filter((name) => optimisticStarred === null || name !== "STARRED");
  const categories = [...names, ...(optimisticStarred ? ["STARRED"] : [])].filter(isCategoryLabel);
  return (
    <div className="flex items-center gap-2 empty:hidden">
      <CategoryBadges labels={categories} />
      {categories.length > 0 && labels.length > 0 && <Separator orientation="vertical" className="my-1" />}
      <LabelChips labels={labels} />
    </div>
  );
}

/** What stands above the first message. */
export function ThreadHeading({ threadId, thread }: { threadId: string; thread: MailThread }) {
  const { subject, tags } = thread.messages[0] ?? thread.latest;
  return (
    <div className="flex flex-col gap-2.5 px-4 pt-4 pb-3 md:px-6">
      <h2 className="wrap-anywhere font-semibold text-lg">
        {subjectText(subject)}
        {thread.totalReplies > 1 && <span className="font-normal text-faint"> [{thread.totalReplies}]</span>}
      </h2>
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
        <ThreadTags threadId={threadId} tags={tags} />
        <ThreadSummaryToggle threadId={threadId} />
      </div>
      <ThreadAttachmentsList attachments={thread.messages.flatMap(({ attachments }) => attachments)} />
    </div>
  );
}
