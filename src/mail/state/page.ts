import type { EmailRow, MailAccount, MailAggregateRule, MailAggregateRuleInput } from "common/mail";
import { createStore } from "zustand/vanilla";
import type { ToastContext } from "@/core/ui";
import { type MailFilters, readFilters, readId } from "../rules/address";
import type { SortOrder } from "../rules/sorting";

type Ids = ReadonlySet<number>;

export interface MailState {
  /** These two follow the address, and only the address changes them. */
  filters: MailFilters;
  openId: number | null;
  typedSearch: string;

  /** In the order of loading. */
  mails: readonly EmailRow[];
  loading: "first" | "more" | null;
  hasMore: boolean;
  loadError: string;
  sortOrder: SortOrder;
  selection: Ids;

  accounts: readonly MailAccount[];
  isLoadingAccounts: boolean;
  accountsError: string;
  expandedAccounts: Ids;

  rules: readonly MailAggregateRule[];
  isLoadingRules: boolean;
  rulesError: string;
  isCreatingRule: boolean;
  /** The form of the open dialog. */
  ruleForm: MailAggregateRuleInput | null;
  expandedGroups: Ids;
  fetchingGroups: Ids;
  groupMails: ReadonlyMap<number, readonly EmailRow[]>;
  contextMenu: { mail: EmailRow; x: number; y: number } | null;

  starringIds: Ids;
  /** The mails that are being marked or turned into a task. */
  busyIds: Ids;
  isMarkingAll: boolean;
  isBulkRunning: boolean;
  mailboxWork: "sync" | "process" | null;
  compose: { accountId: number | null } | null;
}

export interface PageServices {
  userId: number | undefined;
  toast: Omit<ToastContext, "warning">;
  navigate(to: string, options?: { replace: boolean }): void;
  /** Whether there is room for the preview pane. */
  isWide(): boolean;
}

export const NONE: Ids = new Set();

type Flags = Partial<Pick<EmailRow, "is_read" | "is_starred">>;

const withFlags = (mails: readonly EmailRow[], ids: readonly number[], flags: Flags) => {
  const changed = new Set(ids);
  return mails.map((mail) => (changed.has(mail.id) ? { ...mail, ...flags } : mail));
};

type SetField = { [Key in keyof MailState]: MailState[Key] extends Ids ? Key : never }[keyof MailState];

/** The state of the assistant, with the ways to change it that its operations share. */
export function createPage(services: PageServices, query: URLSearchParams) {
  const filters = readFilters(query);
  const store = createStore<MailState>(() => ({
    filters,
    openId: readId(query.get("email")),
    typedSearch: filters.search,
    mails: [],
    loading: "first",
    hasMore: false,
    loadError: "",
    sortOrder: "newest",
    selection: NONE,
    accounts: [],
    isLoadingAccounts: true,
    accountsError: "",
    expandedAccounts: NONE,
    rules: [],
    isLoadingRules: true,
    rulesError: "",
    isCreatingRule: false,
    ruleForm: null,
    expandedGroups: NONE,
    fetchingGroups: NONE,
    groupMails: new Map(),
    contextMenu: null,
    starringIds: NONE,
    busyIds: NONE,
    isMarkingAll: false,
    isBulkRunning: false,
    mailboxWork: null,
    compose: null,
  }));
  const { getState, setState } = store;
  const marks: [ids: readonly number[], flags: Flags][] = [];

  function setMember(field: SetField, id: number, isMember: boolean) {
    const ids = new Set(getState()[field]);
    if (isMember) ids.add(id);
    else ids.delete(id);
    setState({ [field]: ids });
  }

  /** A mail can stand in the list and in the fetched mail of groups. */
  function changeLists(change: (mails: readonly EmailRow[]) => EmailRow[]) {
    const { mails, groupMails } = getState();
    setState({
      mails: change(mails),
      groupMails: new Map([...groupMails].map(([id, members]) => [id, change(members)])),
    });
  }

  function dropFromView(ids: readonly number[]) {
    const gone = new Set(ids);
    const { mails, selection } = getState();
    setState({
      mails: mails.filter(({ id }) => !gone.has(id)),
      selection: new Set([...selection].filter((id) => !gone.has(id))),
    });
  }

  return {
    ...services,
    ...store,
    setMember,
    flagMails(ids: readonly number[], flags: Flags) {
      marks.push([ids, flags]);
      changeLists((mails) => withFlags(mails, ids, flags));
    },
    /** Reads a list. Its answer may be older than what has been marked here meanwhile. */
    async readMails(read: () => Promise<EmailRow[]>) {
      const before = marks.length;
      const mails = await read();
      return marks.slice(before).reduce((list, mark) => withFlags(list, ...mark), mails);
    },
    /** For mails that no longer fit the view. Groups keep them, since their mail also serves other views. */
    dropFromView,
    removeMails(ids: readonly number[]) {
      dropFromView(ids);
      changeLists((mails) => mails.filter(({ id }) => !ids.includes(id)));
    },
  };
}

export type Page = ReturnType<typeof createPage>;
