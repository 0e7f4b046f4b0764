import { formatFigure, type UsageReport, type UsageSummary } from "common/usage";
import { classes } from "@/core/ui";
import { dottedDayIn } from "./report-rules";
import type { Wording } from "./wordings";

interface FiguresProps {
  label: string;
  columns: string;
  figures: [name: string, value: number | undefined, unit: string][];
}

const Figures = ({ label, columns, figures }: FiguresProps) => (
  <section aria-label={label}>
    <dl className={classes("grid gap-px overflow-hidden rounded-lg border border-line bg-line", columns)}>
      {figures.map(([name, value = 0, unit]) => (
        <div key={name} className="flex flex-col justify-between bg-page px-4 py-3 max-md:px-3">
          <dt className="text-muted text-sm">{name}</dt>
          <dd className="text-muted text-sm">
            <span className="font-semibold text-2xl text-ink tabular-nums">{formatFigure(value)}</span> {unit}
          </dd>
        </div>
      ))}
    </dl>
  </section>
);

export const AudienceFigures = ({ summary }: { summary: UsageSummary }) => (
  <Figures
    label="匿名样本概览"
    columns="@sm:grid-cols-3"
    figures={[
      ["本期活跃用户", summary.active_users, "人"],
      ["正在记录的账号", summary.recording_users, "个"],
      ["有记录的账号", summary.recorded_users, "个"],
    ]}
  />
);

export function SummaryFigures({ report, wording }: { report: UsageReport; wording: Wording }) {
  const { summary, scope, time_zone } = report;
  const since = scope !== "aggregate" && summary.recorded_since;
  return (
    <div className="flex flex-col gap-2">
      <Figures
        label="使用数据摘要"
        columns="grid-cols-2 @2xl:grid-cols-4"
        figures={[
          [wording.activeDays, summary.active_days, "天"],
          ["模块访问", summary.visits, "次"],
          ["点击操作", summary.actions, "次"],
          [wording.activeTime, summary.active_minutes, "分钟"],
        ]}
      />
      <p className="text-faint text-xs leading-5">
        模块切换 {formatFigure(summary.module_switches)} 次 · 数据操作{" "}
        {formatFigure(summary.service_operations)} 次（可能含自动保存或同步）
        {since && ` · 最早记录 ${dottedDayIn(time_zone, since)}`}
      </p>
    </div>
  );
}
