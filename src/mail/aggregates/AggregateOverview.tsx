/*
 * Lists the rules that gather related mails into groups, under a note that explains them. Rules
 * and their loading state come from the mail store; opening a group, deleting a rule and starting
 * a new one all go back to it.
 */
import type { MailAggregateRule } from "common/mail";
import { Layers, Trash2 } from "lucide-react";
import { Badge, Button, EmptyState, FailedState, IconButton, LoadingState, Notice } from "@/core/ui";
import { MATCH_LABELS } from "../rules/aggregates";
import { useMail, useMailStore } from "../state/MailProvider";

export const AggregateOverview = () => (
  <div className="flex flex-col gap-2 p-3">
    <Notice role="note" tone="accent" title="把相关邮件像聊天一样收拢">
      可按同一发件人聚合，也可按主题关键词聚合，例如“领导”“财务通知”“周报”或项目名称。新邮件会自动进入匹配的聚合组。
    </Notice>
    <Rules />
  </div>
);

function Rules() {
  const store = useMailStore();
  const rules = useMail((state) => state.rules);
  const error = useMail((state) => state.rulesError);
  // The order decides what wins. Loading hides everything else, even rules already known. After
  // that, known rules come before an error, so a failed reload does not take them away; the error
  // shows only when there are none.
  if (useMail((state) => state.isLoadingRules)) return <LoadingState label="正在读取聚合规则" />;
  if (rules.length > 0) return rules.map((rule) => <RuleCard key={rule.id} rule={rule} />);
  if (error) return <FailedState message={error} onRetry={store.loadRules} />;
  // The arrow function keeps the click event from reaching openAggregateDialog as an argument.
  return (
    <EmptyState
      icon={<Layers size={28} strokeWidth={1.5} />}
      title="还没有聚合规则"
      action={<Button onClick={() => store.openAggregateDialog()}>新建聚合</Button>}
    >
      新建规则，或在任意邮件上选择“聚合同一发件人”。
    </EmptyState>
  );
}

function RuleCard({ rule }: { rule: MailAggregateRule }) {
  const store = useMailStore();
  // Two buttons side by side, since HTML allows no button within another. A click on the bin
  // therefore does not open the group as well.
  return (
    <div className="flex items-center rounded-lg border border-line pr-1.5 transition-colors hover:bg-panel">
      <button
        type="button"
        onClick={() => store.openAggregate(rule.id)}
        className="flex min-w-0 flex-1 items-center gap-2 rounded-lg py-2.5 pr-1 pl-3 text-left"
      >
        <span className="min-w-0 flex-1">
          <span className="flex items-center gap-1.5">
            <span className="truncate font-medium">{rule.name}</span>
            {rule.unread_count > 0 && <Badge tone="accent">{rule.unread_count}</Badge>}
          </span>
          <span className="block truncate text-muted text-xs">
            {MATCH_LABELS[rule.match_type].short} · {rule.match_value}
          </span>
        </span>
        <span className="shrink-0 text-faint text-xs tabular-nums">{rule.mail_count} 封</span>
      </button>
      <IconButton
        label={`删除聚合：${rule.name}`}
        title="删除聚合规则"
        onClick={() => store.removeAggregateRule(rule)}
      >
        <Trash2 size={15} />
      </IconButton>
    </div>
  );
}
