import { deferred } from "../../core/deferred";

export const LazyReplyComposer = deferred(
  async () => (await import("../../compose/ReplyComposer")).ReplyComposer,
);
