import { Button, isComposing, SearchInput, Select, useIsMobile } from "@/core/ui";
import { CategorySelect } from "../CategorySelect";
import { accountLabel } from "../rules/mail-texts";
import { FOLDERS_OF_MAIL, MAIL_QUICK_FOLDERS, type MailAssistantView } from "../rules/views";
import { useMail, useMailStore } from "../state/MailProvider";

/** What the folder pane does in a wide window. */
export function FilterCard() {
  const store = useMailStore();
  const { view, account, category } = useMail((state) => state.filters);
  const accounts = useMail((state) => state.accounts);
  const typed = useMail((state) => state.typedSearch);
  const folders = useIsMobile() ? MAIL_QUICK_FOLDERS : FOLDERS_OF_MAIL;
  const choose = (key: MailAssistantView) =>
    account && key !== "aggregate" ? store.selectAccount(Number(account), key) : store.selectView(key);

  return (
    <div className="grid shrink-0 grid-cols-2 gap-2 border-line border-b px-3 pb-3 md:grid-cols-[1fr_12rem_8rem] md:px-4">
      <div className="-mx-3 col-span-full flex gap-1 overflow-x-auto px-3 [scrollbar-width:none]">
        {folders.map(({ key, label, icon: Icon }) => (
          <Button
            key={key}
            kind="quiet"
            icon={<Icon size={14} />}
            aria-pressed={view === key && !category}
            onClick={() => choose(key)}
            className="-outline-offset-2 aria-pressed:bg-accent-soft aria-pressed:text-accent"
          >
            {label}
          </Button>
        ))}
      </div>
      <SearchInput
        label="搜索主题、发件人或摘要"
        value={typed}
        onChange={store.typeSearch}
        onKeyDown={(event) => event.key === "Enter" && !isComposing(event) && store.applySearch()}
        className="max-md:col-span-full"
      />
      <Select
        aria-label="筛选邮箱账户"
        value={account || "all"}
        onChange={({ target }) => store.setFilter("account", target.value)}
      >
        <option value="all">所有邮箱</option>
        {accounts.map((choice) => (
          <option key={choice.id} value={choice.id}>
            {accountLabel(choice)}
          </option>
        ))}
      </Select>
      <CategorySelect
        label="筛选邮件分类"
        value={category}
        onChange={(chosen) => store.setFilter("category", chosen)}
      />
    </div>
  );
}
