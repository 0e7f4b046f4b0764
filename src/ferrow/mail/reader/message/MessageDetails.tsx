/*
 * Puts a "details" trigger beside a message and, in its popover, a two-column list of the
 * message's addresses, date and encryption. Labels come from the translated messages by field
 * name, and rows with nothing to tell are mostly left out.
 */
import type { MailMessage, Recipient } from "common/webmail";
import { Lock } from "lucide-react";
import type { ReactNode } from "react";
import { Popover, PopoverContent, PopoverTrigger } from "../../../core/kit/popover";
import { formatFullDate } from "../../../core/text/dates";
import { trimToLetters } from "../../../core/text/names";
import { messages } from "../../../locales";

const addressesOf = (recipients: Recipient[]) =>
  recipients.map(({ email }) => trimToLetters(email)).join(", ");

/**
 * Each name is also the last part of a key under `common.mailDisplay`, so a new field needs a text
 * there.
 */
type Field = "from" | "to" | "replyTo" | "cc" | "bcc" | "date" | "mailedBy" | "signedBy" | "security";

/**
 * A fragment, not an element of its own, so that `dt` and `dd` are direct children of the grid and
 * fall into its two columns.
 */
const Row = ({ field, children }: { field: Field; children: ReactNode }) => (
  <>
    <dt className="text-right text-faint">{messages[`common.mailDisplay.${field}`]()}:</dt>
    <dd className="wrap-anywhere">{children}</dd>
  </>
);

/**
 * Rows for `cc` and `bcc` appear only when they hold someone, and the one for security only when
 * `tls` is set. A `replyTo` that is nothing but an address in angle brackets loses the brackets;
 * one with a name before them is shown as it is.
 */
function DetailRows({
  message: { sender, to, cc, bcc, replyTo, receivedOn, tls },
}: {
  message: MailMessage;
}) {
  // Both are trimmed before they are compared, so that a sender whose name is just the address is
  // shown once. Without a name the address stands alone.
  const [name, address] = [sender.name?.trim(), trimToLetters(sender.email)];
  return (
    <dl className="grid grid-cols-[auto_1fr] gap-x-3 gap-y-1 text-sm">
      <Row field="from">
        <b className="font-semibold">{name}</b> {name !== address && address}
      </Row>
      <Row field="to">{addressesOf(to)}</Row>
      {replyTo && <Row field="replyTo">{replyTo.replace(/^\s*<([^<>]*)>\s*$/, "$1")}</Row>}
      {cc.length > 0 && <Row field="cc">{addressesOf(cc)}</Row>}
      {bcc.length > 0 && <Row field="bcc">{addressesOf(bcc)}</Row>}
      <Row field="date">{formatFullDate(receivedOn)}</Row>
      <Row field="mailedBy">{address}</Row>
      <Row field="signedBy">{address}</Row>
      {tls && (
        <Row field="security">
          <Lock className="mr-1 inline size-3.5 align-[-2px] text-success" />
          {messages["common.mailDisplay.standardEncryption"]()}
        </Row>
      )}
    </dl>
  );
}

export const MessageDetails = ({
  message,
  onOpenChange,
}: {
  message: MailMessage;
  /**
   * Only tells the parent of a change; the popover keeps its open state itself, as no `open` is
   * passed to it.
   */
  onOpenChange(open: boolean): void;
}) => (
  <Popover onOpenChange={onOpenChange}>
    <PopoverTrigger className="relative shrink-0 rounded-sm px-1 text-faint text-xs underline underline-offset-2 hover:text-ink max-md:-my-3 max-md:min-h-11 max-md:px-2.5">
      {messages["common.mailDisplay.details"]()}
    </PopoverTrigger>
    <PopoverContent align="start" aria-label={messages["common.mailDisplay.details"]()} className="w-105 p-3">
      <DetailRows message={message} />
    </PopoverContent>
  </Popover>
);
