/*
 * Shows one message of a thread: a header that folds it, then its body, attachments and reply
 * buttons. Folding follows a rule based on the latest and the answered message, with the user's
 * own choice on top. The content is mounted at the first unfolding and stays from then on, while
 * folding only shrinks and hides it.
 */
import type { MailMessage } from "common/webmail";
import { Forward, Reply, ReplyAll } from "lucide-react";
import { memo, useState } from "react";
import { openReply, useAddressKey } from "../../../core/address";
import { messages } from "../../../locales";
import { MessageAttachments } from "../attachments/attachment-lists";
import { EmailContentFrame } from "../body/EmailContentFrame";
import { MessageHeader } from "./MessageHeader";
import { QuickReplyButton } from "./QuickReplyButton";

/**
 * `mode` does three jobs: React key, last part of the label's key under `common.mail`, and
 * argument to `openReply`. The letter is given only to the latest message's buttons, or several
 * unfolded messages would claim the same shortcut.
 */
const REPLIES = [
  { mode: "reply", icon: <Reply />, key: "r" },
  { mode: "replyAll", icon: <ReplyAll />, key: "a" },
  { mode: "forward", icon: <Forward />, key: "f" },
] as const;

/** Only the latest and the answered message are unfolded. The user's choice holds until one of the two changes. */
function useFolding(id: string, latestId: string) {
  const answeredId = useAddressKey("activeReplyId");
  // Stands for the state that a choice was made in. If "m3" is the latest and the user folds it,
  // it stays folded until "m4" arrives or a reply to some message is opened or closed, as the
  // string then differs.
  const situation = `${latestId}/${answeredId}`;
  const byRule = { situation, isUnfolded: id === latestId || id === answeredId };
  const [folding, setFolding] = useState(byRule);
  // Set during the render, not in an effect: React runs the component again at once, before its
  // children, so the outdated folding never reaches the screen.
  if (folding.situation !== situation) setFolding(byRule);
  return [folding.isUnfolded, () => setFolding({ situation, isUnfolded: !folding.isUnfolded })] as const;
}

/**
 * `memo` spares the other messages a new render when the thread renders again with the same
 * `message` object and `latestId`. Changes of the address key still get through, by the hook.
 */
export const MessageDisplay = memo(({ message, latestId }: { message: MailMessage; latestId: string }) => {
  const { id, threadId, decodedBody, sender, attachments } = message;
  const [isUnfolded, toggle] = useFolding(id, latestId);
  const [wasUnfolded, setWasUnfolded] = useState(isUnfolded);
  // Goes from false to true once and never back. A message that was never unfolded thus asks for
  // no body, while one that is folded again keeps its loaded body and can be animated shut.
  // `inert` keeps the folded content out of reach of focus and clicks.
  if (isUnfolded && !wasUnfolded) setWasUnfolded(true);
  return (
    <article id={`mail-${id}`}>
      <MessageHeader message={message} isUnfolded={isUnfolded} onToggle={toggle} />
      <div
        inert={!isUnfolded}
        className="grid grid-cols-1 grid-rows-[1fr] transition-[grid-template-rows,visibility] duration-200 inert:invisible inert:grid-rows-[0fr]"
      >
        <div className="overflow-hidden">
          {wasUnfolded && (
            <div className="px-4 pt-1 pb-4 md:px-6">
              {decodedBody && (
                <EmailContentFrame
                  id={id}
                  threadId={threadId}
                  html={decodedBody}
                  senderEmail={sender.email}
                />
              )}
              <MessageAttachments attachments={attachments} />
              <div className="mt-4 flex flex-wrap gap-2">
                {REPLIES.map(({ mode, icon, key }) => (
                  <QuickReplyButton
                    key={mode}
                    icon={icon}
                    text={messages[`common.mail.${mode}`]()}
                    shortcut={id === latestId ? key : undefined}
                    onClick={() => openReply(mode, id)}
                  />
                ))}
              </div>
            </div>
          )}
        </div>
      </div>
    </article>
  );
});
