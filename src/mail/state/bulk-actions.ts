/*
 * Applies one action to many mails with one request per mail, and changes the local lists only
 * once the server has accepted them all. Both operations take their ids at the start, set a
 * running flag that turns a second start away, and hand the ids to a shared sender. After a
 * refusal the first page is read again instead, since some of the mails may have changed on the
 * server.
 */
import { api } from "@/core/api";
import { messageOf } from "@/core/messageOf";
import type { Loading } from "./loading";
import type { Navigation } from "./navigation";
import { type MailState, NONE, type Page } from "./page";

/**
 * `flags` is what an accepted action changes in the local rows; null means the rows are removed.
 */
const BULK_ACTIONS = {
  read: { send: (id: number) => api.mail.markRead(id, true), flags: { is_read: 1 } },
  unread: { send: (id: number) => api.mail.markRead(id, false), flags: { is_read: 0 } },
  star: { send: (id: number) => api.mail.toggleStar(id, true), flags: { is_starred: 1 } },
  delete: { send: (id: number) => api.mail.deleteEmail(id), flags: null },
} as const;

export type BulkAction = keyof typeof BULK_ACTIONS;

/**
 * An empty list counts as not selected; `every` alone would say true for it.
 */
export const isAllSelected = ({ mails, selection }: MailState) =>
  mails.length > 0 && mails.every(({ id }) => selection.has(id));

export function createBulkActions(page: Page, loading: Loading, navigation: Navigation) {
  const { getState, setState, toast } = page;

  /** True when all calls succeeded. Otherwise the list is read again, once the last of them has ended. */
  async function sendAll(action: BulkAction, ids: readonly number[], failure: string) {
    // `allSettled` waits for slow calls even after one has failed, so the reload cannot overtake a
    // request still under way. `map` also passes index and array, which each `send` ignores by
    // taking the id alone.
    const outcomes = await Promise.allSettled(ids.map(BULK_ACTIONS[action].send));
    const refused = outcomes.find((outcome) => outcome.status === "rejected");
    loading.refreshCounts();
    if (!refused) return true;
    toast.error(messageOf(refused.reason, failure));
    await loading.loadFirstPage();
    return false;
  }

  function forgetDeleted(ids: readonly number[]) {
    page.removeMails(ids);
    if (ids.some((id) => id === getState().openId)) navigation.closePreview();
  }

  return {
    forgetDeleted,
    clearSelection: () => setState({ selection: NONE }),
    toggleSelectAll: () =>
      setState((state) => ({
        selection: isAllSelected(state) ? NONE : new Set(state.mails.map(({ id }) => id)),
      })),

    async markAllLoadedRead() {
      const { mails, isMarkingAll } = getState();
      const unread = mails.filter((mail) => !mail.is_read).map(({ id }) => id);
      if (unread.length === 0 || isMarkingAll) return;
      setState({ isMarkingAll: true });
      if (await sendAll("read", unread, "批量标记失败")) {
        page.flagMails(unread, { is_read: 1 });
        // Drops what was loaded at the start, read mails included: with 50 loaded and 3 unread, 3
        // calls are sent and 50 rows go.
        if (getState().filters.view === "unread") page.dropFromView(mails.map(({ id }) => id));
        toast.success(`已将 ${unread.length} 封邮件标为已读`);
      }
      setState({ isMarkingAll: false });
    },

    async runBulkAction(action: BulkAction) {
      const ids = [...getState().selection];
      if (ids.length === 0 || getState().isBulkRunning) return;
      if (action === "delete" && !confirm(`确认删除选中的 ${ids.length} 封邮件？`)) return;
      setState({ isBulkRunning: true });
      if (await sendAll(action, ids, "批量操作失败")) {
        const { flags } = BULK_ACTIONS[action];
        if (flags) page.flagMails(ids, flags);
        else forgetDeleted(ids);
        setState({ selection: NONE });
        toast.success(`${flags ? "已更新" : "已删除"} ${ids.length} 封邮件`);
      }
      setState({ isBulkRunning: false });
    },
  };
}
