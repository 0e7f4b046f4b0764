/*
 * Renders the top row of one message: avatar, sender, recipients, date and menu, lying over a
 * full-size button that folds or unfolds it. Whether the message is unfolded is the parent's
 * state, and the row only reports clicks through onToggle. The details and the fold button share a
 * time kept in a ref, so that a click outside the open details closes them without toggling the
 * message as well.
 */
import type { MailMessage } from "common/webmail";
import { Ellipsis, FolderDown, Printer } from "lucide-react";
import { useRef, useState } from "react";
import { useDefaultConnection } from "../../../core/data/connections";
import { useIsAIEnabled } from "../../../core/data/settings";
import { deferred } from "../../../core/deferred";
import { IconButton } from "../../../core/kit/Button";
import { DropdownMenu } from "../../../core/kit/menus";
import { formatTime, showsDateLabel, useListDate } from "../../../core/text/dates";
import { messages } from "../../../locales";
import { SenderAvatar } from "../../SenderAvatar";
import { downloadAttachmentsZip } from "../attachments/attachments-zip";
import { usePrint } from "../print/usePrint";
import { useReaderFolder } from "../useReaderFolder";
import { MessageDetails } from "./MessageDetails";
import { nameOf, recipientsLine, shortList } from "./recipient-texts";

/**
 * The dynamic import lets the bundler split the dialog from the code of the row.
 */
const SenderInfoDialog = deferred(
  async () => (await import("../research/SenderInfoDialog")).SenderInfoDialog,
);

/** The click that closes the details must not fold the message too. */
const CLOSING_CLICK_MS = 300;

/**
 * The button has to be `relative`: positioned and later in the document, it lies over the fold
 * button and gets its own clicks. The plain span is not positioned, so a click on it lands on the
 * fold button and toggles the message.
 */
function SenderName({ sender }: Pick<MailMessage, "sender">) {
  const [isAsking, setIsAsking] = useState(false);
  // Both hooks have run by this return, so their order stays the same when the setting changes.
  if (!useIsAIEnabled()) return <span className="truncate font-semibold">{nameOf(sender)}</span>;
  return (
    <>
      <button
        type="button"
        className="relative -mx-1 truncate rounded-sm px-1 font-semibold hover:bg-hover"
        onClick={() => setIsAsking(true)}
      >
        {nameOf(sender)}
      </button>
      {isAsking && <SenderInfoDialog person={sender} onClose={() => setIsAsking(false)} />}
    </>
  );
}

interface MessageHeaderProps {
  message: MailMessage;
  /**
   * Held by the parent; here it only sets aria-expanded and, through that, the hover style.
   */
  isUnfolded: boolean;
  onToggle(): void;
}

/**
 * The trigger is `relative` for the same reason as the sender's button. Note that
 * downloadAttachmentsZip is called while rendering and its result is the select handler, whereas
 * printMessage runs only on selection. A mail without a subject passes "email" instead.
 */
function MessageMenu({ message }: Pick<MessageHeaderProps, "message">) {
  const { subject, attachments } = message;
  const { printMessage } = usePrint();
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger asChild>
        <IconButton label={messages["common.threadDisplay.moreOptions"]()} className="relative -mr-2">
          <Ellipsis />
        </IconButton>
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="end">
        <DropdownMenu.Item onSelect={() => printMessage(message)}>
          <Printer />
          {messages["common.mailDisplay.print"]()}
        </DropdownMenu.Item>
        {attachments.length > 0 && (
          <DropdownMenu.Item onSelect={downloadAttachmentsZip(subject || "email", attachments)}>
            <FolderDown />
            Download All Attachments
          </DropdownMenu.Item>
        )}
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  );
}

/** One button under the whole row folds the message; the row's own controls lie above it. */
export function MessageHeader({ message, isUnfolded, onToggle }: MessageHeaderProps) {
  const { sender, hasSenderLogo, bcc, receivedOn } = message;
  // Until the default connection has loaded, the own address is undefined, and only the folder can
  // tell that the mail was sent by the reader.
  const recipients = recipientsLine(message, useReaderFolder(), useDefaultConnection().data?.email);
  // The earliest performance.now() at which a click on the row counts. It starts at 0, so the
  // first click works, and it is a ref because changing it needs no new render.
  const foldsFrom = useRef(0);
  const date = useListDate(receivedOn);
  return (
    <header className="relative flex items-center gap-3 px-4 py-3 md:px-6">
      <button
        type="button"
        aria-label={`${nameOf(sender)} ${date}`}
        aria-expanded={isUnfolded}
        className="absolute inset-0 -outline-offset-2 transition-colors aria-[expanded=false]:hover:bg-veil"
        onClick={() => performance.now() >= foldsFrom.current && onToggle()}
      />
      <SenderAvatar email={sender.email} name={sender.name} hasLogo={hasSenderLogo} className="size-9" />
      <div className="min-w-0 flex-1">
        <div className="flex items-center gap-1.5">
          <SenderName sender={sender} />
          <MessageDetails
            message={message}
            onOpenChange={(open) => {
              // Open details block folding altogether. Closed at 5000 ms, they let clicks through
              // again from 5300 ms, so the closing click is ignored whether it reaches the row
              // before or after this call.
              foldsFrom.current = open ? Number.POSITIVE_INFINITY : performance.now() + CLOSING_CLICK_MS;
            }}
          />
        </div>
        <p className="truncate text-muted text-sm">
          {messages["common.mailDisplay.to"]()}: {recipients}
          {bcc.length > 0 && <span className="ml-3">Bcc: {shortList(bcc)}</span>}
        </p>
      </div>
      <time dateTime={receivedOn} className="shrink-0 text-right text-faint text-xs tabular-nums">
        <span className="block">{date}</span>
        {showsDateLabel(receivedOn) && formatTime(receivedOn)}
      </time>
      <MessageMenu message={message} />
    </header>
  );
}
