import { Layers, PenLine, Sparkles } from "lucide-react";
import type { RefObject } from "react";
import { Button, classes, PaneResizer, SearchInput, usePaneWidth } from "@/core/ui";
import { SyncButton } from "../mailbox-buttons";
import { MATCH_LABELS } from "../rules/aggregates";
import { cappedCount } from "../rules/mail-texts";
import { FOLDERS_OF_MAIL } from "../rules/views";
import { useMail, useMailStore } from "../state/MailProvider";
import { AccountTreeEntry } from "./AccountTreeEntry";
import { FolderRow } from "./FolderRow";

interface FolderPaneProps {
  searchField: RefObject<HTMLInputElement | null>;
}

export function FolderPane({ searchField }: FolderPaneProps) {
  const store = useMailStore();
  const pane = usePaneWidth({
    prefKey: "mailFolderPaneWidth",
    defaultWidth: 228,
    minWidth: 188,
    maxWidth: 320,
    maxShare: 0.185,
  });
  const hasAccounts = useMail((state) => state.accounts.length > 0);
  const work = useMail((state) => state.mailboxWork);
  return (
    <>
      <aside
        aria-label="邮件文件夹"
        style={pane.style}
        className="flex shrink-0 flex-col border-line border-r bg-panel"
      >
        <div className="flex gap-1 px-2 pt-3 pb-2">
          <Button
            kind="primary"
            title="写邮件（⌘N）"
            icon={<PenLine size={14} />}
            disabled={!hasAccounts}
            className="flex-1"
            onClick={() => store.openCompose()}
          >
            写邮件
          </Button>
          <SyncButton />
        </div>
        <Search searchField={searchField} />
        <nav className="min-h-0 flex-1 space-y-3 overflow-y-auto p-2">
          <QuickFolders />
          <Accounts />
        </nav>
        <div className="flex border-line border-t p-2">
          <Button
            kind="quiet"
            icon={<Sparkles size={16} className={classes(work === "process" && "animate-pulse")} />}
            disabled={work !== null}
            className="flex-1"
            onClick={store.processAllMail}
          >
            {work === "process" ? "AI 整理中…" : "AI 智能整理"}
          </Button>
        </div>
      </aside>
      <PaneResizer label="调整文件夹栏宽度" pane={pane} breakpoint="lg" />
    </>
  );
}

function Search({ searchField }: FolderPaneProps) {
  const store = useMailStore();
  function change(text: string) {
    store.typeSearch(text);
    // Only the clear button changes the text from outside the field.
    if (text || document.activeElement === searchField.current) return;
    store.applySearch();
    searchField.current?.focus();
  }
  return (
    <SearchInput
      ref={searchField}
      label="搜索邮件"
      placeholder="搜索邮件 ⌘F"
      value={useMail((state) => state.typedSearch)}
      onChange={change}
      className="mx-2"
    />
  );
}

const Heading = ({ children }: { children: string }) => (
  <h2 className="pl-2 text-faint text-xs/7">{children}</h2>
);

function QuickFolders() {
  const store = useMailStore();
  const { view, account, category, aggregateId } = useMail((state) => state.filters);
  const rules = useMail((state) => state.rules);
  const unread = useMail((state) => state.accounts.reduce((sum, { unread_count }) => sum + unread_count, 0));
  return (
    <section>
      <Heading>快捷文件夹</Heading>
      {FOLDERS_OF_MAIL.map(({ key, label, icon: Icon }) => (
        <FolderRow
          key={key}
          icon={<Icon size={16} strokeWidth={1.75} />}
          label={label}
          count={key === "all" || key === "unread" ? cappedCount(unread) : 0}
          isCurrent={view === key && !account && !category}
          onClick={() => store.selectView(key)}
        />
      ))}
      <div className="ml-4 border-line border-l pl-2">
        {rules.map(({ id, name, match_type, match_value, unread_count }) => (
          <FolderRow
            key={id}
            icon={<Layers size={14} strokeWidth={1.75} />}
            label={name}
            title={`${MATCH_LABELS[match_type].short}：${match_value}`}
            count={unread_count}
            isCurrent={id === aggregateId}
            onClick={() => store.openAggregate(id)}
          />
        ))}
      </div>
    </section>
  );
}

function Accounts() {
  const store = useMailStore();
  const accounts = useMail((state) => state.accounts);
  const isLoading = useMail((state) => state.isLoadingAccounts);
  const error = useMail((state) => state.accountsError);
  return (
    <section>
      <Heading>邮箱</Heading>
      {accounts.map((account) => (
        <AccountTreeEntry key={account.id} account={account} />
      ))}
      {accounts.length === 0 && !isLoading && (
        <p className="flex items-center px-2 py-1 text-faint text-sm">
          {error || "请先在设置中添加邮箱账户"}
          {error && (
            <Button kind="quiet" size="sm" className="ml-auto text-accent!" onClick={store.loadAccounts}>
              重试
            </Button>
          )}
        </p>
      )}
    </section>
  );
}
