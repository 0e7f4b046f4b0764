/*
 * Manages the mailbox accounts: searching, adding, reading their state and removing them.
 * `AccountManager` reads the context and hands it to `Accounts`, which holds the search text and
 * the account about to be removed. A card's remove button only sets `leaving`, which brings up the
 * dialog. Confirming there starts the removal, and `closeDialog` runs once it has succeeded.
 */
import type { MailConnection } from "common/webmail";
import { Plus, Search } from "lucide-react";
import { useState } from "react";
import { ConnectMailboxDialog } from "../../connect/ConnectMailboxDialog";
import { Button } from "../../core/kit/Button";
import { Input } from "../../core/kit/controls";
import { type MailAccountsContextValue, useMailAccounts } from "../../frame/accounts";
import { AccountCard } from "./AccountCard";
import { RemovalDialog } from "./RemovalDialog";
import { searchAccounts } from "./searchAccounts";
import { useAccountOperations } from "./useAccountOperations";

function Accounts({ context }: { context: MailAccountsContextValue }) {
  const { accounts, loading, error } = context;
  const operations = useAccountOperations(context);
  const [search, setSearch] = useState("");
  // Keeps the account itself and not its position, so the dialog goes on naming the same mailbox
  // if the list changes behind it.
  const [leaving, setLeaving] = useState<MailConnection>();
  // Worked out on each render and not kept in state, so it cannot fall behind the accounts or the
  // search text.
  const shown = searchAccounts(accounts, search);
  // Tells whether the number of accounts means anything. No accounts while loading or after an
  // error gives false, so the page does not claim there are none. No accounts after a good load
  // gives true, and so do two accounts whose reload has failed.
  const isKnown = accounts.length > 0 || !(loading || error);
  // Used for cancelling and as the callback after a removal. A failed removal does not call it, so
  // the dialog stays open for another try.
  const closeDialog = () => setLeaving(undefined);

  // The notices do not exclude the cards: an error stands above accounts that are already known,
  // while the loading text appears only if there are none. An empty result has two texts, one for
  // a search without a match and one for having no mailbox at all.
  return (
    <section aria-label="邮箱账号管理" className="mail-account-manager mx-auto max-w-275 p-4 md:p-8">
      <header className="flex items-start justify-between gap-4">
        <div>
          <h1 className="font-semibold text-xl">邮箱账号</h1>
          <p className="text-muted text-sm">
            {isKnown && `集中管理 ${accounts.length} 个邮箱，`}按账号收发，也能在全部邮箱中一起查看。
          </p>
        </div>
        <ConnectMailboxDialog>
          <Button size="xs" className="mail-account-primary">
            <Plus />
            添加邮箱
          </Button>
        </ConnectMailboxDialog>
      </header>
      <div className="mail-account-manager-search relative mt-5 flex items-center">
        <Search className="pointer-events-none absolute left-3 size-4 text-faint" />
        <Input
          aria-label="搜索邮箱账号"
          placeholder="搜索邮箱地址或名称"
          className="h-9 pl-9"
          value={search}
          onChange={({ target }) => setSearch(target.value)}
        />
      </div>
      <div className="mail-account-manager-hint my-2 flex items-center justify-between text-faint text-sm">
        账号顺序会在当前设备保留
        <Button
          variant="link"
          size="xs"
          className="px-0"
          disabled={context.busy || operations.isRunning}
          onClick={() => context.switchMailbox("all")}
        >
          查看全部邮箱
        </Button>
      </div>
      {error && (
        <div role="alert" data-tone="danger" className="mail-account-error kit-notice kit-tone mb-3">
          <span className="flex-1">{error}</span>
          <Button variant="outline" size="xs" onClick={context.retry}>
            重试
          </Button>
        </div>
      )}
      {loading && accounts.length === 0 && (
        <p role="status" className="py-12 text-center text-muted">
          正在读取邮箱账号…
        </p>
      )}
      <div className="mail-account-cards grid grid-cols-[repeat(auto-fill,minmax(min(360px,100%),1fr))] gap-3">
        {shown.map((account) => (
          <AccountCard
            key={account.id}
            account={account}
            context={context}
            operations={operations}
            onRemove={() => setLeaving(account)}
          />
        ))}
      </div>
      {isKnown && shown.length === 0 && (
        <p className="mail-account-no-results py-12 text-center text-muted">
          {accounts.length > 0 ? "没有匹配的邮箱账号" : "添加第一个邮箱，开始统一收发邮件。"}
        </p>
      )}
      {leaving && (
        <RemovalDialog
          email={leaving.email}
          isRunning={operations.isRunning}
          onConfirm={() => operations.remove(leaving.id, closeDialog)}
          onCancel={closeDialog}
        />
      )}
    </section>
  );
}

/**
 * Split from `Accounts` so that its hooks run only with a context. Without one nothing is
 * rendered.
 */
export function AccountManager() {
  const context = useMailAccounts();
  return context && <Accounts context={context} />;
}
