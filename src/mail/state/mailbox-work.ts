/*
 * Runs a long server job behind a single lock in `mailboxWork` and then reads the list again to
 * show its result. Whichever job starts first holds the lock until its reads have ended too; a
 * start of either kind meanwhile returns without a message.
 */
import { api } from "@/core/api";
import { messageOf } from "@/core/messageOf";
import { readId } from "../rules/address";
import { accountLabel } from "../rules/mail-texts";
import type { Loading } from "./loading";
import type { Page } from "./page";

/** What a mail server has said, mostly in English, takes longer to read. */
const DETAILS_MS = 10_000;

/** Synchronising and the AI's organising, of which only one runs at a time. */
export function createMailboxWork({ getState, setState, toast }: Page, loading: Loading) {
  async function locked(mailboxWork: "sync" | "process", failure: string, work: () => Promise<void>) {
    if (getState().mailboxWork) return;
    // No await stands between the check and this line, so two calls in a row cannot both pass.
    setState({ mailboxWork });
    await work().catch((error) => {
      const text = `${failure}: ${messageOf(error, "请稍后重试", { withDetails: true })}`;
      toast.toast(text, "error", error.details ? DETAILS_MS : undefined);
    });
    setState({ mailboxWork: null });
  }

  return {
    // The default is worked out at each call, so it follows the account filter of that moment;
    // without an account all mailboxes are synchronised.
    syncMailboxes: (accountId = readId(getState().filters.account)) =>
      locked("sync", "同步失败", async () => {
        const account = getState().accounts.find(({ id }) => id === accountId);
        await (accountId ? api.mail.syncMail(accountId) : api.mail.syncAll());
        await loading.loadFirstPage();
        await loading.readAccounts();
        toast.success(account ? `${accountLabel(account)} 同步完成` : "所有邮箱同步完成");
      }),

    processAllMail: () =>
      locked("process", "处理失败", async () => {
        const { processed } = await api.mail.processAll();
        toast.success(`已整理 ${processed} 封邮件`);
        await loading.loadFirstPage();
      }),
  };
}
