/*
 * Lists the connected mailboxes and lets the user add, sync, test or delete one. MailAccounts owns
 * the loaded list, the half-typed form and the last failure, and hands the same load object to
 * whichever view fits: the list, or the loading, error and empty states. Row actions work on that
 * shared load by patching or reloading it. Adding goes through the dialog: the form is checked and
 * sent, and on success it is cleared and the list is loaded again.
 */
import type { MailAccount } from "common/mail";
import { Mail, PlugZap, Plus, RefreshCw, Trash2, TriangleAlert } from "lucide-react";
import { useState } from "react";
import { type ApiError, api, fresh } from "@/core/api";
import { type Load, useAction, useLoad } from "@/core/async";
import { Button, EmptyState, IconButton, LoadingState, Notice, Spinner, useToast } from "@/core/ui";
import { SettingsGroupCard } from "../../SettingsGroupCard";
import { BLANK_ACCOUNT, checkedAccount } from "./account-form";
import { MailAccountDialog } from "./MailAccountDialog";
import { presetOf } from "./presets";

export function MailAccounts() {
  const toast = useToast();
  const accounts = useLoad("accounts", () => fresh(api.mail.getAccounts), { failure: "邮箱账户加载失败" });
  const adding = useAction("添加失败");
  // Kept here because the dialog is unmounted on closing. Reopening it finds the address and code
  // still filled in; they are cleared only after an account has been added.
  const [form, setForm] = useState(BLANK_ACCOUNT);
  const [failure, setFailure] = useState<ApiError>();
  const [isDialogOpen, setDialogOpen] = useState(false);
  // Looks at the data alone. If a refresh fails while older accounts are still held, the list
  // stays and the warning appears below it.
  const hasAccounts = Boolean(accounts.data?.length);
  const openDialog = () => setDialogOpen(true);

  const add = () =>
    adding.run(async () => {
      // checkedAccount throws before addAccount is called, so its errors bypass this catch and go
      // straight to adding.run. Only failures of the request itself are kept for the notice in the
      // form.
      await api.mail.addAccount(checkedAccount(form)).catch((error) => {
        setFailure(error);
        // Thrown again so that adding.run sees the failure and the steps below are skipped.
        // Swallowing it would announce success, clear the form and close the dialog.
        throw error;
      });
      toast.success("邮箱授权成功");
      setForm(BLANK_ACCOUNT);
      setDialogOpen(false);
      accounts.reload();
    });

  return (
    <>
      <SettingsGroupCard>
        {hasAccounts ? (
          <AccountList accounts={accounts} onAdd={openDialog} />
        ) : (
          <NoAccounts accounts={accounts} onAdd={openDialog} />
        )}
      </SettingsGroupCard>
      {hasAccounts && accounts.error && (
        <Notice tone="warning" onRetry={accounts.reload}>
          账户刷新失败，当前显示上次数据：{accounts.error}
        </Notice>
      )}
      {isDialogOpen && (
        <MailAccountDialog
          form={form}
          onChange={(changed) => {
            setForm(changed);
            // Once the form is edited, the last failure no longer describes what would be sent, so
            // its notice goes.
            setFailure(undefined);
          }}
          isAdding={adding.isBusy}
          failure={failure}
          onSubmit={add}
          onClose={() => setDialogOpen(false)}
        />
      )}
    </>
  );
}

/**
 * Both views get the whole load and not just its rows, since they also need its state, reload or
 * patch.
 */
interface AccountsProps {
  accounts: Load<MailAccount[]>;
  onAdd(): void;
}

/**
 * Loading is asked about first, so no error or empty state shows while it lasts. An error is told
 * apart from an empty list, or a failed load would read as having no mailboxes.
 */
function NoAccounts({ accounts, onAdd }: AccountsProps) {
  if (accounts.isLoading) return <LoadingState label="正在读取邮箱账户" />;
  return accounts.error ? (
    <EmptyState
      icon={<TriangleAlert size={28} strokeWidth={1.5} />}
      title={`邮箱账户读取失败：${accounts.error}`}
      action={<Button onClick={accounts.reload}>重试</Button>}
    />
  ) : (
    <EmptyState
      icon={<Mail size={28} strokeWidth={1.5} />}
      title="尚未配置邮箱账户"
      action={
        <Button kind="primary" onClick={onAdd}>
          添加邮箱
        </Button>
      }
    />
  );
}

/**
 * Spreading the address takes its first whole code point, so a character made of two UTF-16 units
 * is not cut in half, and an empty address draws no letter. For an inactive account sync_error is
 * held back, because the line under the address already says that the authorization has lapsed;
 * the mail server's words are still shown.
 */
function AccountList({ accounts, onAdd }: AccountsProps) {
  const toast = useToast();
  // Separate actions give each its own failure text and let busyWith, compared with the account's
  // id, pick the row and button that spin. The joined isBusy disables the buttons of all rows
  // while one of them runs.
  const [syncing, testing, deleting] = [useAction("同步失败"), useAction("测试失败"), useAction("删除失败")];
  const isBusy = syncing.isBusy || testing.isBusy || deleting.isBusy;

  // Changes only the list held in the page; nothing is sent to the server.
  const patch = (id: number, changes: Partial<MailAccount>) =>
    accounts.patch((list) => list.map((one) => (one.id === id ? { ...one, ...changes } : one)));
  /** The toast goes too soon to read what the mail server itself has said. */
  const showFailure = (id: number, { message, details }: Pick<ApiError, "message" | "details">) =>
    details && patch(id, { sync_error: message, server_words: details });

  const sync = (id: number) =>
    syncing.run(async () => {
      toast.info("正在同步邮件...");
      const { synced } = await api.mail.syncMail(id).catch((error) => {
        // Puts the mail server's words into the row first. The error is then thrown again so that
        // syncing.run sees it and no success is announced.
        showFailure(id, error);
        throw error;
      });
      toast.success(`同步完成，共 ${synced} 封邮件`);
      accounts.reload();
    }, id);

  const test = (id: number) =>
    testing.run(async () => {
      toast.info("正在测试连接...");
      const { success, message, details } = await api.mail.testAccount(id);
      // A failed test can arrive as an ordinary answer with success false, which testing.run would
      // not take for an error, so it is reported here. Returning early keeps the account from
      // being marked active below.
      if (!success) {
        showFailure(id, { message, details });
        return toast.error(message || "连接失败");
      }
      toast.success("连接成功");
      // A mailbox that is let in again is active again.
      patch(id, { is_active: true, sync_error: undefined, server_words: undefined });
    }, id);

  // Declining the question short-circuits, so no request starts.
  const remove = (id: number) =>
    confirm("确定删除此邮箱账户？") &&
    deleting.run(async () => {
      await api.mail.deleteAccount(id);
      // Runs only after the server has accepted the deletion; a failed request leaves the row
      // where it is.
      accounts.patch((list) => list.filter((account) => account.id !== id));
      toast.success("账户已删除");
    }, id);

  return (
    <>
      <ul aria-label="邮箱账户">
        {accounts.data?.map(({ id, email, color, provider, is_active, sync_error, server_words }) => (
          <li
            key={id}
            className="flex flex-wrap items-center gap-x-3 gap-y-1 border-line border-b py-3 pr-2 pl-4"
          >
            <span
              aria-hidden
              style={{ backgroundColor: color || BLANK_ACCOUNT.color }}
              className="flex size-8 shrink-0 items-center justify-center rounded-full font-medium text-white"
            >
              {[...email][0]?.toUpperCase()}
            </span>
            <div className="min-w-0 flex-1">
              <p className="truncate font-medium">{email}</p>
              <p className="text-muted text-xs">
                {presetOf(provider).name} ·{" "}
                {is_active ? "已授权" : <span className="text-danger">授权已失效，请重新添加</span>}
              </p>
            </div>
            <div className="flex">
              <IconButton label="同步邮件" disabled={isBusy} onClick={() => sync(id)}>
                <RefreshCw size={16} className={syncing.busyWith === id ? "animate-spin" : undefined} />
              </IconButton>
              <IconButton label="测试连接" disabled={isBusy} onClick={() => test(id)}>
                {testing.busyWith === id ? <Spinner size={16} /> : <PlugZap size={16} />}
              </IconButton>
              <IconButton label="删除" disabled={isBusy} onClick={() => remove(id)}>
                {deleting.busyWith === id ? <Spinner size={16} /> : <Trash2 size={16} />}
              </IconButton>
            </div>
            <Trouble sentence={is_active ? sync_error : undefined} words={server_words} />
          </li>
        ))}
      </ul>
      <div className="p-2">
        <Button kind="quiet" icon={<Plus size={16} />} onClick={onAdd}>
          添加其他邮箱
        </Button>
      </div>
    </>
  );
}

/** Our sentence, and below it what the mail server itself has said. */
const Trouble = ({ sentence, words }: { sentence?: string; words?: string }) =>
  (sentence || words) && (
    <div className="wrap-anywhere w-full pr-2 pl-11 text-xs">
      {sentence && <p className="text-warning">{sentence}</p>}
      {words && <p className="text-muted">{words}</p>}
    </div>
  );
