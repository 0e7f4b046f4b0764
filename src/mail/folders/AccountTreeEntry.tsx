import type { MailAccount } from "common/mail";
import { ChevronRight, PenLine, RefreshCw } from "lucide-react";
import { Button, classes, IconButton } from "@/core/ui";
import { CategorySelect } from "../CategorySelect";
import { accountLabel, cappedCount, DEFAULT_COLOR } from "../rules/mail-texts";
import { FOLDERS_OF_MAIL } from "../rules/views";
import { useMail, useMailStore } from "../state/MailProvider";
import { FolderRow } from "./FolderRow";

export function AccountTreeEntry({ account }: { account: MailAccount }) {
  const store = useMailStore();
  const { id, email, color, unread_count, last_synced } = account;
  const isExpanded = useMail((state) => state.expandedAccounts.has(id));
  const isChosen = useMail((state) => state.filters.account === String(id));
  return (
    <div>
      <div className="relative">
        <IconButton
          size="sm"
          label={`${isExpanded ? "收起" : "展开"} ${email}`}
          aria-expanded={isExpanded}
          onClick={() => store.setMember("expandedAccounts", id, !isExpanded)}
          className="absolute top-1 left-1"
        >
          <ChevronRight size={14} className={classes("transition-transform", isExpanded && "rotate-90")} />
        </IconButton>
        <FolderRow
          icon={<span className="size-2 rounded-full" style={{ backgroundColor: color || DEFAULT_COLOR }} />}
          label={accountLabel(account)}
          title={last_synced ? `${email} · 最近同步 ${last_synced}` : email}
          count={cappedCount(unread_count)}
          isCurrent={isChosen}
          className="pl-8"
          onClick={() => store.selectAccount(id)}
        />
      </div>
      {isExpanded && <AccountViews account={account} isChosen={isChosen} />}
    </div>
  );
}

function AccountViews({ account, isChosen }: { account: MailAccount; isChosen: boolean }) {
  const store = useMailStore();
  const { id, email, unread_count } = account;
  const { view, category } = useMail((state) => state.filters);
  const work = useMail((state) => state.mailboxWork);
  return (
    <div data-testid={`mail-account-dimensions-${id}`} className="my-0.5 ml-4 border-line border-l pl-2">
      {FOLDERS_OF_MAIL.map(({ key, label, icon: Icon }) => (
        <FolderRow
          key={key}
          icon={<Icon size={14} strokeWidth={1.75} />}
          label={key === "all" ? "收件箱" : label}
          count={key === "unread" ? unread_count : 0}
          isCurrent={isChosen && view === key && !category}
          onClick={() => store.selectAccount(id, key)}
        />
      ))}
      <CategorySelect
        look="quiet"
        label={`${email} 邮件分类`}
        allLabel="全部 AI 分类"
        value={isChosen ? category : ""}
        onChange={(chosen) => store.selectAccount(id, "all", chosen)}
        className="w-full text-muted text-sm"
      />
      <div className="flex">
        <Button kind="quiet" size="sm" icon={<PenLine size={14} />} onClick={() => store.openCompose(id)}>
          写信
        </Button>
        <Button
          kind="quiet"
          size="sm"
          disabled={work !== null}
          icon={<RefreshCw size={14} className={classes(work === "sync" && isChosen && "animate-spin")} />}
          onClick={() => store.syncMailboxes(id)}
        >
          同步
        </Button>
      </div>
    </div>
  );
}
