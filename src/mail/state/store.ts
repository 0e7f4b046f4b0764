/*
 * Joins the parts of the assistant's state into one object over a single shared page state. The
 * loader needs the page, navigation needs both, and the bulk actions need navigation as well, so
 * they are created in that order. `start` sets off the first reads and lets navigation write
 * addresses; its returned function stops navigation and the letter.
 */
import { createLetter } from "../compose/letter";
import { readId } from "../rules/address";
import { createAggregates } from "./aggregates";
import { createBulkActions } from "./bulk-actions";
import { createLoading } from "./loading";
import { createMailboxWork } from "./mailbox-work";
import { createNavigation } from "./navigation";
import { createPage, type PageServices } from "./page";
import { createRowActions } from "./row-actions";

/** The store of one mounted assistant page. What has no operation, such as a form or a menu, is set with `setState`. */
export function createMailStore(services: PageServices, query = new URLSearchParams()) {
  const page = createPage(services, query);
  const loading = createLoading(page);
  const { actions: navigation, start: startNavigation } = createNavigation(page, loading, query);
  const letter = createLetter(services.userId);
  const { getState, setState } = page;

  return {
    ...page,
    ...navigation,
    ...createAggregates(page, loading, navigation),
    ...createRowActions(page, loading),
    ...createBulkActions(page, loading, navigation),
    ...createMailboxWork(page, loading),
    loadAccounts: loading.loadAccounts,
    loadRules: loading.loadRules,
    loadFirstPage: loading.loadFirstPage,
    loadMore: loading.loadMore,
    refreshCounts: loading.refreshCounts,
    letter,

    openCompose(accountId = readId(getState().filters.account)) {
      const { accounts, compose } = getState();
      // A compose form already open is kept, so a second call does not change its account.
      if (page.isWide() && accounts.length > 0 && !compose) setState({ compose: { accountId } });
    },

    start() {
      // None of these reads is awaited: each puts its failure into the state, so one that fails
      // does not hold up the others.
      loading.loadAccounts();
      loading.loadRules();
      loading.loadFirstPage();
      const stops = [startNavigation(), letter.start()];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
}

export type MailStore = ReturnType<typeof createMailStore>;
