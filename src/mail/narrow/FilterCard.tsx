/*
 * Offers the folders, accounts, search and categories as a compact card above the list. The store
 * keeps the filters and the typed text, and each control writes its choice there. On a phone the
 * account choice moves into the scrolling folder row and a sync button takes its place beside the
 * search.
 */
import { Button, ChoiceField, classes, isComposing, SearchInput, useIsMobile } from "@/core/ui";
import { CategorySelect } from "../CategorySelect";
import { SyncButton } from "../mailbox-buttons";
import { accountLabel } from "../rules/mail-texts";
import { FOLDERS_OF_MAIL, MAIL_QUICK_FOLDERS, type MailAssistantView } from "../rules/views";
import { useMail, useMailStore } from "../state/MailProvider";

/** What the folder pane does in a wide window. On a phone the list's own bar has the categories. */
export function FilterCard() {
  const store = useMailStore();
  const category = useMail((state) => state.filters.category);
  // The text being typed is kept apart from the filters. Typing goes to typeSearch, and Enter
  // calls applySearch, except during input-method composition, where Enter confirms the word being
  // composed and must not start a search.
  const typed = useMail((state) => state.typedSearch);
  const account = useMail((state) => state.filters.account);
  // With an account chosen, the account field sticks to the left edge of the scrolling row on a
  // phone. The extra scroll padding then keeps the pressed folder from being scrolled to a place
  // beneath it.
  const isPhone = useIsMobile();

  return (
    <div className="shrink-0 border-line border-b px-3 pb-2 md:px-4 md:pb-3">
      <div
        className={classes(
          "-mx-3 flex gap-1 overflow-x-auto px-3 [scrollbar-width:none] max-md:py-1 md:pb-2",
          // What lies under the chosen account counts as out of view.
          isPhone && account && "scroll-pl-40",
        )}
      >
        {isPhone && <AccountChoice className={account ? "sticky -left-3 z-1 bg-page" : undefined} />}
        <Folders isPhone={isPhone} />
      </div>
      <div className="flex items-center gap-1 max-md:-mr-3">
        <SearchInput
          label="搜索主题、发件人或摘要"
          value={typed}
          onChange={store.typeSearch}
          onKeyDown={(event) => event.key === "Enter" && !isComposing(event) && store.applySearch()}
          className="flex-1"
        />
        {isPhone ? (
          <SyncButton />
        ) : (
          <>
            <AccountChoice />
            <CategorySelect
              look="quiet"
              label="筛选邮件分类"
              value={category}
              onChange={(chosen) => store.setFilter("category", chosen)}
              className="text-muted text-sm"
            />
          </>
        )}
      </div>
    </div>
  );
}

function AccountChoice({ className }: { className?: string }) {
  const store = useMailStore();
  // Account ids become strings for the options, since the filter and the field compare strings.
  // The folder buttons turn the chosen one back into a number. An empty filter is shown as "all",
  // and that word is what the store receives when the entry is picked.
  const accounts = useMail((state) => state.accounts);
  return (
    <ChoiceField
      label="筛选邮箱账户"
      value={useMail((state) => state.filters.account) || "all"}
      options={[
        { value: "all", label: "所有邮箱" },
        ...accounts.map((account) => ({ value: String(account.id), label: accountLabel(account) })),
      ]}
      onChange={(account) => store.setFilter("account", account)}
      className={classes("max-w-40 shrink-0 text-muted! text-sm", className)}
    />
  );
}

/** The row is wider than a phone, and the pressed button says what the list shows. */
const bringIntoView = (button: HTMLElement | null) =>
  void button?.scrollIntoView({ block: "nearest", inline: "nearest" });

function Folders({ isPhone }: { isPhone: boolean }) {
  const store = useMailStore();
  const { view, account, category } = useMail((state) => state.filters);
  // A folder press keeps the chosen account: with account "3" and an ordinary folder it calls
  // selectAccount(3, key). Without an account, or for the aggregate view, it calls selectView
  // instead.
  const choose = (key: MailAssistantView) =>
    account && key !== "aggregate" ? store.selectAccount(Number(account), key) : store.selectView(key);

  return (isPhone ? MAIL_QUICK_FOLDERS : FOLDERS_OF_MAIL).map(({ key, label, icon: Icon }) => {
    // A chosen category leaves no folder pressed, even if the view still matches. The pressed
    // button alone gets the scrolling ref. That function is defined outside the component, so it
    // stays the same between renders and React calls it when a button becomes pressed, not on each
    // redraw. On release React passes null, which it tolerates.
    const isShown = view === key && !category;
    return (
      <Button
        key={key}
        ref={isShown ? bringIntoView : undefined}
        kind="quiet"
        icon={<Icon size={14} />}
        aria-pressed={isShown}
        onClick={() => choose(key)}
        className="-outline-offset-2 scroll-mx-3 aria-pressed:bg-accent-soft aria-pressed:text-accent"
      >
        {label}
      </Button>
    );
  });
}
