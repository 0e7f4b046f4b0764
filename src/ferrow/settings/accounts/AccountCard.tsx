/*
 * Shows one mailbox as a card with its name, its state and the buttons that act on it. The card
 * keeps no state: the list and its order come from `context`, the running operation and the
 * failures from `operations`. Both are shared with the other cards, so work on one mailbox also
 * disables buttons on the rest. Removing only calls `onRemove`, which leaves the confirmation to
 * the parent.
 */
import type { MailConnection } from "common/webmail";
import { ArrowDown, ArrowUp, RefreshCw, Trash2, TriangleAlert } from "lucide-react";
import { Button, IconButton } from "../../core/kit/Button";
import { AccountAvatar } from "../../frame/AccountAvatar";
import { accountName, type MailAccountsContextValue } from "../../frame/accounts";
import { ReconnectMailboxDialog } from "./ReconnectMailboxDialog";
import type { AccountOperations } from "./useAccountOperations";

interface AccountCardProps {
  account: MailConnection;
  context: MailAccountsContextValue;
  /**
   * Has to be the same object for all cards. A card with its own would have its own lock, and two
   * operations could run at once.
   */
  operations: AccountOperations;
  onRemove(): void;
}

export function AccountCard({ account, context, operations, onRemove }: AccountCardProps) {
  const { id, email } = account;
  const { accounts, disconnectedIds, moveAccount } = context;
  const { isRunning } = operations;
  const disconnected = disconnectedIds.includes(id) ? "需要重新连接，请更新授权信息" : undefined;
  // The first that is set wins. If a sync has just failed here and the mailbox is also
  // disconnected, the message of the sync is shown. A failure cleared to undefined lets the next
  // one through.
  const trouble = operations.failures[id] ?? disconnected ?? account.syncError;
  // True only on the card being worked on, while `isRunning` is true on all of them. It covers
  // removal as well as sync, which is why the button's busy text names neither.
  const isWorking = operations.runningId === id;
  // The same two conditions under which `run` ignores a call, so a button that would do nothing
  // looks disabled.
  const disabled = context.busy || isRunning;
  // `as const` keeps the variant and size as literal types. Widened to strings, they would no
  // longer fit a prop that takes only certain names.
  const action = {
    variant: "outline",
    size: "xs",
    disabled,
    className: "px-2 font-normal md:px-2.5",
  } as const;

  // The arrows are disabled at the ends of the whole list, not of the search result. They compare
  // by identity, so `account` must be the very object from `accounts`, not a copy. They also stay
  // usable while only `context.busy` is set. The server's own words appear just as an addition to
  // a trouble message, never alone.
  return (
    <article
      aria-label={email}
      className="mail-account-card mail-settings-card flex flex-col gap-3 p-3 md:p-4"
    >
      <div className="flex items-center gap-3">
        <AccountAvatar account={account} className="size-10 rounded-lg text-lg" />
        <div className="min-w-0">
          <h2 className="truncate font-medium">{accountName(account)}</h2>
          <p title={email} className="truncate text-muted text-sm">
            {email}
          </p>
        </div>
      </div>
      {trouble ? (
        <p role="status" className="flex gap-1.5 text-sm text-warning">
          <TriangleAlert className="mt-0.5 size-4 shrink-0" />
          <span className="min-w-0">
            {trouble}
            {account.serverWords && (
              <span className="wrap-anywhere block text-muted text-xs">{account.serverWords}</span>
            )}
          </span>
        </p>
      ) : (
        <p className="text-faint text-sm">独立收件箱 · 统一查看邮件</p>
      )}
      <div className="mail-account-card-actions mt-auto flex flex-wrap gap-1 md:gap-1.5">
        <Button {...action} onClick={() => context.switchMailbox(id, "inbox")}>
          打开邮箱
        </Button>
        <Button {...action} onClick={() => operations.sync(id)}>
          {isWorking && <RefreshCw className="size-3.5 animate-spin" />}
          {isWorking ? "处理中" : "同步"}
        </Button>
        <ReconnectMailboxDialog connectionId={id} onDone={() => operations.recovered(id)}>
          <Button {...action}>{trouble ? "重新连接" : "账号设置"}</Button>
        </ReconnectMailboxDialog>
        <div className="mail-account-order ml-auto flex items-center">
          <IconButton
            label={`上移 ${email}`}
            className="mail-settings-icon-button"
            disabled={isRunning || accounts[0] === account}
            onClick={() => moveAccount(id, -1)}
          >
            <ArrowUp />
          </IconButton>
          <IconButton
            label={`下移 ${email}`}
            className="mail-settings-icon-button"
            disabled={isRunning || accounts.at(-1) === account}
            onClick={() => moveAccount(id, 1)}
          >
            <ArrowDown />
          </IconButton>
          <IconButton
            label={`移除 ${email}`}
            className="mail-account-remove mail-settings-icon-button text-danger enabled:hover:bg-danger-soft"
            disabled={disabled}
            onClick={onRemove}
          >
            <Trash2 />
          </IconButton>
        </div>
      </div>
    </article>
  );
}
