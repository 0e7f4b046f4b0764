/*
 * Shows the audit entries as a list with their number, in the order they are given. Each row takes
 * its icon from the entry's source, its heading from the action and its second line from
 * `auditLine`. An error is shown above the list and does not hide entries.
 */
import type { AdminAuditEntry } from "common/admin";
import { Mail, ShieldCheck, Sparkles } from "lucide-react";
import { formatDate } from "@/core/format/dates";
import { Badge, classes, Notice } from "@/core/ui";
import { AdminSection } from "../frames";
import { AUDIT_ACTION_LABELS, auditLine } from "./audit-texts";

/**
 * The classes are written out in full because Tailwind finds them by reading the source; names put
 * together at run time would get no styles.
 */
const SOURCES = {
  admin: { icon: ShieldCheck, tint: "bg-accent-soft text-accent" },
  mail: { icon: Mail, tint: "bg-success-soft text-success" },
  agent: { icon: Sparkles, tint: "bg-violet-soft text-violet" },
};

function AuditRow({ entry }: { entry: AdminAuditEntry }) {
  // A source without an entry here gets the look of the agent instead of breaking the row. An
  // action without a label is likewise shown as it came.
  const { icon: Icon, tint } = SOURCES[entry.source] ?? SOURCES.agent;
  return (
    <li className="flex items-center gap-3 border-line border-t py-2">
      <span className={classes("flex size-8 shrink-0 items-center justify-center rounded-md", tint)}>
        <Icon size={16} strokeWidth={1.75} />
      </span>
      <div className="min-w-0 flex-1">
        <div className="flex items-baseline justify-between gap-2">
          <p className="font-medium text-sm">{AUDIT_ACTION_LABELS[entry.action] ?? entry.action}</p>
          <time className="shrink-0 text-faint text-xs tabular-nums">
            {formatDate(entry.created_at, "MM/dd HH:mm")}
          </time>
        </div>
        <p className="wrap-anywhere text-muted text-xs">{auditLine(entry)}</p>
      </div>
    </li>
  );
}

/**
 * After a failed load `loadDashboard` passes an error and no entries, so the warning and the empty
 * text appear together.
 */
export const AuditSummary = ({ entries, error }: { entries: AdminAuditEntry[]; error: string }) => (
  <AdminSection
    label="系统审计摘要"
    title="系统审计摘要"
    note="汇总管理员操作、AI 工具和邮箱 AI 事件；不展示邮件正文、草稿、笔记或工具输出内容。"
    action={<Badge className="mt-0.5">{entries.length} 条</Badge>}
  >
    {error && <Notice tone="warning">审计摘要暂时无法刷新：{error}</Notice>}
    {entries.length === 0 && <p className="py-8 text-center text-muted text-sm">尚无可展示的系统事件</p>}
    <ul className="-mb-2 empty:hidden">
      {entries.map((entry) => (
        <AuditRow key={entry.id} entry={entry} />
      ))}
    </ul>
  </AdminSection>
);
