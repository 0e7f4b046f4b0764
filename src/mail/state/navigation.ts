/*
 * Turns user operations into address changes and address changes into state. An operation merges
 * its change into the last known query and navigates; the router then reports the address to
 * `followAddress`, which sets the filters and the open mail and reads the list if a filter
 * changed. The typed search takes the same path after a pause. `start` must have run before an
 * operation can write a query, and its returned function ends that again.
 */
import { isSameJson } from "@/core/keep-known";
import {
  type AddressChange,
  ASSISTANT_PATH,
  changedQuery,
  detailPath,
  readFilters,
  readId,
} from "../rules/address";
import type { MailAssistantView } from "../rules/views";
import type { Loading } from "./loading";
import { NONE, type Page } from "./page";

const SEARCH_PAUSE_MS = 250;
const NOTHING_OPEN = { email: null, aggregate: null };
const NO_FILTER = { view: null, account: null, category: null, ...NOTHING_OPEN };

/** The address holds the filters and the open mail: operations write it, and the state follows it. */
export function createNavigation(page: Page, loading: Loading, firstQuery: URLSearchParams) {
  const { getState, setState } = page;
  let query = firstQuery;
  let searchTimer: ReturnType<typeof setTimeout> | undefined;
  let isShown = false;

  function go(change: AddressChange, replace = false) {
    const changed = changedQuery(query, change);
    // An action that ends after the user has left must not bring them back.
    if (!isShown || String(changed) === String(query)) return;
    // Kept at once, not when the router reports back, so a second change in the same moment builds
    // on the first: choosing a view and then opening a mail keeps both.
    query = changed;
    page.navigate(query.size > 0 ? `${ASSISTANT_PATH}?${query}` : ASSISTANT_PATH, { replace });
  }

  function stopSearchPause() {
    clearTimeout(searchTimer);
    searchTimer = undefined;
  }

  function applySearch() {
    stopSearchPause();
    go({ search: getState().typedSearch.trim() }, true);
  }

  function followAddress(address: URLSearchParams) {
    const before = getState().filters;
    const filters = readFilters(address);
    // The address comes back a moment after it was written, and must not take away what was typed since.
    const isTypingOn = searchTimer !== undefined && filters.search === readFilters(query).search;
    // Replaced only after the comparison above, which needs the query last written here. If "周报"
    // comes back while "周报汇" is being typed, the text stays; "合同" out of the history differs, so
    // it replaces the text and stops the timer.
    query = address;
    setState({ openId: readId(address.get("email")) });
    if (filters.account && filters.account !== before.account) expand(Number(filters.account));
    if (filters.search !== before.search && !isTypingOn) {
      stopSearchPause();
      setState({ typedSearch: filters.search });
    }
    // Opening or closing a mail changes `openId` alone, so it ends here and keeps list and
    // selection.
    if (isSameJson(filters, before)) return;
    setState({ filters, selection: NONE });
    loading.loadFirstPage();
  }

  const expand = (accountId: number) => page.setMember("expandedAccounts", accountId, true);

  return {
    start() {
      isShown = true;
      const { account } = getState().filters;
      if (account) expand(Number(account));
      return () => {
        isShown = false;
        stopSearchPause();
      };
    },
    actions: {
      followAddress,
      setFilter: (key: "account" | "category", value: string) => go({ [key]: value, ...NOTHING_OPEN }),
      selectView: (view: MailAssistantView) => go({ ...NO_FILTER, view }),
      selectAccount(account: number, view: MailAssistantView = "all", category = "all") {
        expand(account);
        go({ account, view, category, ...NOTHING_OPEN });
      },
      openAggregate: (aggregate: number) => go({ ...NO_FILTER, view: "aggregate", aggregate }),
      openMail: (email: number) => (page.isWide() ? go({ email }) : page.navigate(detailPath(email))),
      closePreview: () => go({ email: null }, true),
      applySearch,
      typeSearch(typedSearch: string) {
        setState({ typedSearch });
        stopSearchPause();
        searchTimer = setTimeout(applySearch, SEARCH_PAUSE_MS);
      },
    },
  };
}

export type Navigation = ReturnType<typeof createNavigation>["actions"];
