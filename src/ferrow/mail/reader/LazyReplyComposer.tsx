import { EarlyText } from "../../compose/early-text";
import { deferred } from "../../core/deferred";

const ReplyComposer = deferred(async () => (await import("../../compose/ReplyComposer")).ReplyComposer);

const WithEarlyText = ({ messageId }: { messageId: string }) => (
  <>
    <EarlyText label="Write your reply…" />
    <ReplyComposer messageId={messageId} />
  </>
);

export const LazyReplyComposer = Object.assign(WithEarlyText, { prefetch: ReplyComposer.prefetch });
