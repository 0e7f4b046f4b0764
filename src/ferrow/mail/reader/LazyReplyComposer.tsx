import { EarlyText } from "../../compose/reply/early-text";
import { deferred } from "../../core/deferred";

const ReplyComposer = deferred(async () => (await import("../../compose/ReplyComposer")).ReplyComposer);

const WithEarlyText = ({ messageId }: { messageId: string }) => (
  <>
    <EarlyText />
    <ReplyComposer messageId={messageId} />
  </>
);

export const LazyReplyComposer = Object.assign(WithEarlyText, { prefetch: ReplyComposer.prefetch });
