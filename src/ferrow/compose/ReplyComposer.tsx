/*
 * Shows the reply form below a thread once its starting text is known. The mode in the address
 * decides whether there is a reply at all, and the answered message keys the inner component, so
 * that a found text belongs to one message. A stashed text is taken at once; otherwise the search
 * mounts when drafts are at rest and hands its result up through a callback. Until then a
 * placeholder stands in the form's place, or a notice if loading failed.
 */
import type { MailMessage } from "common/webmail";
import { type ComponentProps, useEffectEvent, useLayoutEffect, useState } from "react";
import { type ReplyMode, setAddressKeys, useAddressKey } from "../core/address";
import { useOpenThread } from "../core/data/thread";
import { Button } from "../core/kit/Button";
import { Skeleton } from "../core/kit/display";
import { useHotkeyScope } from "../keys/hotkeys";
import { ReplyComposerForm } from "./reply/ReplyComposerForm";
import { replyStash } from "./reply/send-window";
import { useWrittenReply } from "./reply/useWrittenReply";
import { isReplyMode } from "./reply-rules/subjects";
import { useDraftsAtRest } from "./state/leaving";

type Found = Pick<ComponentProps<typeof ReplyComposerForm>, "written">;

const PLACEHOLDER = <Skeleton className="h-35 max-w-187.5 rounded-xl" />;

function DraftSearch({
  answered,
  mode,
  onFound,
}: {
  answered: MailMessage;
  mode: ReplyMode;
  onFound(found: Found): void;
}) {
  const { isReady, hasFailed, retry, read } = useWrittenReply(answered, mode);
  // Reads the text with the latest props, without making them reasons to report it again.
  const finish = useEffectEvent(() => onFound({ written: read() }));
  // Runs before the browser paints, so no frame shows a finished search without its form.
  useLayoutEffect(() => {
    if (isReady) finish();
  }, [isReady]);

  if (!hasFailed) return PLACEHOLDER;
  return (
    <div
      role="alert"
      className="flex max-w-187.5 flex-wrap items-center gap-2 rounded-xl border border-line-strong p-3"
    >
      <span className="grow text-muted">Couldn't load this draft.</span>
      <Button variant="outline" size="xs" onClick={retry}>
        Retry
      </Button>
      <Button variant="outline" size="xs" onClick={() => setAddressKeys({ draftId: null })}>
        Start a new reply
      </Button>
    </div>
  );
}

/** Once the form stands, nothing that its own saves set off takes it away. */
function OpenReply(reply: Omit<ComponentProps<typeof ReplyComposerForm>, "written">) {
  const stashed = replyStash.get(reply.answered.id);
  // The stash counts only on the first render; later changes to it do not reach a form that
  // stands.
  const [found, setFound] = useState<Found | undefined>(stashed && { written: stashed });
  const isAtRest = useDraftsAtRest();
  // Has to come before the look at `isAtRest`, which may turn false again while somebody writes.
  if (found) return <ReplyComposerForm {...reply} {...found} />;
  return isAtRest ? <DraftSearch {...reply} onFound={setFound} /> : PLACEHOLDER;
}

/** Answers a message of the open thread, in the mode that the address names. */
export function ReplyComposer({ messageId }: { messageId: string }) {
  const mode = useAddressKey("mode");
  const messages = useOpenThread().data?.messages ?? [];
  // An unknown id falls back to the last message; an empty thread gives undefined, and no reply.
  const answered = messages.find(({ id }) => id === messageId) ?? messages.at(-1);
  useHotkeyScope("compose", isReplyMode(mode));
  if (!isReplyMode(mode) || !answered) return null;
  return <OpenReply key={answered.id} mode={mode} answered={answered} threadMessages={messages} />;
}
