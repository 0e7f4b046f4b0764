/*
 * Shows the loaded mails in the chosen order, with those that belong to an aggregate rule folded
 * into group rows, and a button for more. It picks between a loading notice, the entries and an
 * empty state from what the store says about loading, errors and mails. Sorting and grouping
 * happen here at drawing time, so the store's own list is read and not rearranged by this code.
 */
import { Inbox, Layers } from "lucide-react";
import { useMemo } from "react";
import { Button, EmptyState, LoadingState } from "@/core/ui";
import { groupByAggregateRules } from "../rules/aggregates";
import { sortMails } from "../rules/sorting";
import { useMail, useMailStore } from "../state/MailProvider";
import { AggregateGroupRow } from "./AggregateGroupRow";
import { MailRow } from "./MailRow";
import { useDensity } from "./useDensity";

export function MailList() {
  const store = useMailStore();
  // The value "first" replaces the whole list with a notice, while "more" leaves the rows standing
  // and only marks the button as busy.
  const loading = useMail((state) => state.loading);
  const hasMails = useMail((state) => state.mails.length > 0);
  const hasMore = useMail((state) => state.hasMore);
  // An empty error text means no failure. With mails already loaded a failure does not remove
  // them; it only keeps the empty state from claiming that there is no mail.
  const hasFailed = useMail((state) => state.loadError !== "");
  if (loading === "first") return <LoadingState label="正在读取邮件" />;
  return (
    <>
      {hasMails && <Entries />}
      {/* After a failure nobody knows: the warning above the list says what to do. */}
      {!hasMails && !hasFailed && <NoMail />}
      {hasMore && (
        <Button kind="quiet" className="m-2" busy={loading === "more"} onClick={store.loadMore}>
          {loading === "more" ? "正在加载" : "加载更多邮件"}
        </Button>
      )}
    </>
  );
}

function Entries() {
  const mails = useMail((state) => state.mails);
  const order = useMail((state) => state.sortOrder);
  const view = useMail((state) => state.filters.view);
  const rules = useMail((state) => state.rules);
  const isSelecting = useMail((state) => state.selection.size > 0);
  const { isComfortable } = useDensity();
  // The mails are sorted before they are grouped, so the grouping works on them in display order.
  // Ticking a mail or changing the density redraws the list but does not repeat this work, as
  // neither is among the dependencies.
  const entries = useMemo(
    () => groupByAggregateRules(sortMails(mails, order), view, rules),
    [mails, order, view, rules],
  );
  // The attribute must be absent, not "false", when nothing is ticked: the rows' styles test for
  // its presence to keep the checkboxes visible. The "rule" prefix in the group keys keeps a rule
  // and a mail with the same id apart for React.
  return (
    <ul aria-label="邮件列表" data-selecting={isSelecting || undefined} className="group/list">
      {entries.map((entry) =>
        entry.kind === "email" ? (
          <MailRow key={entry.mail.id} mail={entry.mail} isComfortable={isComfortable} />
        ) : (
          <AggregateGroupRow key={`rule ${entry.rule.id}`} {...entry} isComfortable={isComfortable} />
        ),
      )}
    </ul>
  );
}

function NoMail() {
  const store = useMailStore();
  const isGroup = useMail((state) => state.filters.view === "aggregate");
  // Null while the mailboxes are idle. A running sync shows this button as busy; other work merely
  // disables it, so no second job can be started from here.
  const work = useMail((state) => state.mailboxWork);
  const Icon = isGroup ? Layers : Inbox;
  return (
    <EmptyState
      icon={<Icon size={28} strokeWidth={1.5} />}
      title={isGroup ? "这个聚合组还没有匹配邮件" : "这个收件箱是空的"}
      action={
        <Button busy={work === "sync"} disabled={work !== null} onClick={() => store.syncMailboxes()}>
          {work === "sync" ? "同步中…" : "同步邮件"}
        </Button>
      }
    >
      {isGroup
        ? "后续收到匹配发件人或主题关键词的邮件时会自动出现在这里"
        : "调整筛选条件，或同步邮箱获取新邮件"}
    </EmptyState>
  );
}
