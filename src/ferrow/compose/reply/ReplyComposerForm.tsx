/*
 * Shows the composer for an answer inside a thread. Its start comes from earlier text or from the
 * prefill of the mode, and is fixed on the first render; later changes of mode or of the mailbox's
 * addresses reach the composer's store through one effect. That effect compares the store with
 * what was last filled in, so that people the user chose are not overwritten. Sending is left to
 * the hook passed as onSendEmail.
 */
import type { MailMessage } from "common/webmail";
import { useEffect, useEffectEvent, useMemo, useRef, useState } from "react";
import { closeReply, type ReplyMode, setAddressKeys } from "../../core/address";
import { EmailComposer } from "../EmailComposer";
import { ForwardedFiles } from "../fields/ForwardedFiles";
import { collectDisplayNames, normalizeEmail } from "../reply-rules/addresses";
import type { ComposerState } from "../state/composer-state";
import { ComposerContext } from "../state/context";
import type { ComposerStart } from "../state/createComposer";
import { useHostedComposer } from "../state/useHostedComposer";
import { useSendingMailbox } from "../useSendingMailbox";
import { type ComposerPrefill, forwardableFiles, prefillOf, referencesOf } from "./reply-start";
import { replyStash } from "./send-window";
import { useSendReply } from "./useSendReply";

/**
 * For a@x and b@x, with Ann known as the name of a@x, the name reads "Ann +1" and the email lists
 * both addresses.
 */
function recipientSummary({ to, cc }: ComposerPrefill, displayNames: ReadonlyMap<string, string>) {
  const [first, ...others] = [...to, ...cc];
  if (!first) return {};
  const name = displayNames.get(normalizeEmail(first)) ?? first;
  return {
    senderName: others.length > 0 ? `${name} +${others.length}` : name,
    senderEmail: [...to, ...cc].join(", "),
  };
}

interface ReplyComposerFormProps {
  mode: ReplyMode;
  answered: MailMessage;
  threadMessages: MailMessage[];
  /** What was written before, if anything. Read once. */
  written?: ComposerStart & { removedForwardKeys?: string[] };
}

export function ReplyComposerForm({ mode, answered, threadMessages, written }: ReplyComposerFormProps) {
  const { connectionId, connection, aliases } = useSendingMailbox(answered.connectionId);
  const ownAddresses = [connection?.email ?? "", ...aliases.map(({ email }) => email)];
  const displayNames = useMemo(() => collectDisplayNames(threadMessages), [threadMessages]);
  const prefill = prefillOf(answered, mode, ownAddresses, aliases);
  // Worked out in every mode, to tell whether a reply to all would reach more than one address and
  // is worth offering.
  const toAll = prefillOf(answered, "replyAll", ownAddresses, aliases);
  const isForward = mode === "forward";

  // The initialiser runs once, so a later prefill does not reset the text. An empty subject or
  // sender in the earlier text falls back to the prefill.
  const [start] = useState(() => ({
    ...(written ?? prefill),
    subject: written?.subject || prefill.subject,
    fromEmail: written?.fromEmail || prefill.fromEmail,
  }));
  // The stash is emptied only after start has taken its content, so the next composer for this
  // message does not begin with it again.
  useEffect(() => void replyStash.delete(answered.id), [answered.id]);

  // Only the keys of removed files are kept. The list itself is worked out from the message on
  // each render, and the keys travel with a reply that is taken back.
  const [removedForwardKeys, setRemovedKeys] = useState(written?.removedForwardKeys ?? []);
  const forwarded = isForward
    ? forwardableFiles(answered).filter(({ key }) => !removedForwardKeys.includes(key))
    : [];

  const composer = useHostedComposer({
    start,
    connectionId,
    threading: {
      threadId: answered.threadId,
      inReplyTo: answered.messageId || undefined,
      references: referencesOf(answered) || undefined,
      replyToMessageId: answered.id,
      isForward,
    },
    forwardsFiles: forwarded.length > 0,
    onSendEmail: useSendReply({ connection, mode, answered, displayNames, forwarded, removedForwardKeys }),
    onClose: closeReply,
  });

  // What the form itself last put in. With earlier text there is no prefill here, so its
  // recipients compare as the user's own and a late alias leaves them alone.
  const filled = useRef<{ mode: ReplyMode } & Partial<ComposerPrefill>>({ mode, ...(!written && prefill) });
  /** What was typed in the modes that were left. */
  const typedHeads = useRef<Partial<Record<ReplyMode, Partial<ComposerState>>>>({});
  // An effect event reads the current prefill and store without being a reason to run again.
  const fillIn = useEffectEvent(() => {
    const { to, cc, subject, fromEmail, showsCc } = composer.store.getState();
    const { mode: former, ...known } = filled.current;
    const hasOwnPeople = JSON.stringify([to, cc]) !== JSON.stringify([known.to, known.cc]);
    // Where no alias matches, the sender already in the store stays.
    const people = {
      to: prefill.to,
      cc: prefill.cc,
      fromEmail: prefill.fromEmail ?? fromEmail,
      showsCc: prefill.cc.length > 0,
    };
    if (former !== mode) {
      // Only a changed head is kept. Somebody who adds Bob to a reply, looks at reply to all and
      // comes back finds Bob again; an untouched head is filled in afresh.
      if (hasOwnPeople || subject !== known.subject)
        typedHeads.current[former] = { to, cc, subject, fromEmail, showsCc };
      composer.edit(typedHeads.current[mode] ?? { ...people, subject: prefill.subject });
    }
    // The mailbox's other addresses have come late: none of them is to get the answer.
    else if (!hasOwnPeople) composer.store.setState(people);
    else return;
    // Records the prefill even when a typed head was restored, so that head still differs from it
    // and stays protected. The early return above leaves the old record for the same reason.
    filled.current = { mode, ...prefill };
  });
  // Compared as text, because the prefill's arrays are new on every render and would run the
  // effect each time.
  const people = JSON.stringify([prefill.to, prefill.cc, prefill.fromEmail]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every change of these is a reason
  useEffect(fillIn, [mode, people]);

  const { name, email } = answered.sender;
  return (
    <ComposerContext value={composer}>
      <EmailComposer
        className="max-h-[min(500px,calc(60dvh-64px))] max-md:max-h-[min(500px,100dvh-72px,max(60dvh-64px,15rem))]"
        from={{ connectionId, aliases, isGiven: Boolean(start.fromEmail) }}
        displayNames={displayNames}
        replyContext={{
          mode,
          ...(isForward ? { senderName: name, senderEmail: email } : recipientSummary(prefill, displayNames)),
          canReplyAll: mode === "replyAll" || toAll.to.length + toAll.cc.length > 1,
          // The form holds no mode of its own; once the address hands down the new one, fillIn
          // swaps the head.
          onModeChange: (other) => setAddressKeys({ mode: other }),
        }}
      >
        {forwarded.length > 0 && (
          <ForwardedFiles
            files={forwarded}
            onRemove={(key) => setRemovedKeys([...removedForwardKeys, key])}
          />
        )}
      </EmailComposer>
    </ComposerContext>
  );
}
