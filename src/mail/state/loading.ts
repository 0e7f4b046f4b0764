import { api, fresh } from "@/core/api";
import { createLatest } from "@/core/async";
import { messageOf } from "@/core/messageOf";
import { isOverview } from "../rules/address";
import { nextOffset, PAGE_SIZE, pageQuery } from "../rules/list-query";
import type { Page } from "./page";

/** Every read passes the request cache: mail arrives and changes without a write of ours. */
export function createLoading({ getState, setState, readMails, toast }: Page) {
  const [latestList, latestAccounts, latestRules] = [createLatest(), createLatest(), createLatest()];

  async function loadEmailPage(which: "first" | "more") {
    const isLatest = latestList.begin();
    const { filters, mails } = getState();
    if (isOverview(filters)) return setState({ mails: [], hasMore: false, loading: null, loadError: "" });
    setState({ loading: which, loadError: "" });
    try {
      const offset = which === "more" ? nextOffset(mails, filters.view) : 0;
      const page = await readMails(() => fresh(() => api.mail.getEmails(pageQuery(filters, offset))));
      if (!isLatest()) return;
      const kept = which === "more" ? getState().mails : [];
      const known = new Set(kept.map(({ id }) => id));
      const added = page.filter(({ id }) => !known.has(id));
      setState({ mails: [...kept, ...added], hasMore: page.length === PAGE_SIZE, loading: null });
    } catch (error) {
      if (!isLatest()) return;
      // What stays on screen after a failed first page may be another view's, and must not be continued.
      setState({ loadError: messageOf(error, "邮件加载失败"), hasMore: which === "more", loading: null });
    }
  }

  async function readAccounts() {
    const isLatest = latestAccounts.begin();
    const accounts = await fresh(api.mail.getAccounts);
    if (isLatest()) setState({ accounts, accountsError: "" });
  }

  async function readRules() {
    const isLatest = latestRules.begin();
    const rules = await fresh(api.mail.getAggregateRules);
    if (isLatest()) setState({ rules, rulesError: "" });
  }

  function fail(what: "accountsError" | "rulesError", message: string) {
    setState({ [what]: message });
    toast.error(message);
  }

  function refreshGroupCounts() {
    if (getState().rules.length > 0) readRules().catch(() => {});
  }

  return {
    /** With the groups' counts: mail that has arrived since would be in the list alone. */
    loadFirstPage() {
      refreshGroupCounts();
      return loadEmailPage("first");
    },
    loadMore: () => loadEmailPage("more"),
    readAccounts,
    async loadAccounts() {
      setState({ isLoadingAccounts: true });
      await readAccounts().catch(() => fail("accountsError", "邮箱账户加载失败"));
      setState({ isLoadingAccounts: false });
    },
    async loadRules() {
      setState({ isLoadingRules: true });
      await readRules().catch((error) => fail("rulesError", messageOf(error, "聚合规则加载失败")));
      setState({ isLoadingRules: false });
    },
    forgetRule(id: number) {
      latestRules.cancel();
      setState({ rules: getState().rules.filter((rule) => rule.id !== id) });
    },
    /** The numbers beside folders and groups, after mail was read or deleted. On a failure the old ones stay. */
    refreshCounts() {
      readAccounts().catch(() => {});
      refreshGroupCounts();
    },
    refreshGroupCounts,
  };
}

export type Loading = ReturnType<typeof createLoading>;
