import { ChartColumn } from "lucide-react";
import { classes, EmptyState, LoadingState } from "@/core/ui";
import { SummaryFigures } from "./figures";
import { Insights } from "./Insights";
import { holdsData } from "./report-rules";
import { UsageCharts } from "./UsageCharts";
import type { Usage } from "./useUsage";
import { WITHOUT_DATA, type Wording } from "./wordings";

export function ReportBody({ usage, wording }: { usage: Usage; wording: Wording }) {
  const { report, settings, isLoading } = usage;
  if (!report && isLoading) return <LoadingState label="正在整理使用记录…" />;
  if (!report) return <p className="py-16 text-center text-muted text-sm">报告暂不可用，请重新加载。</p>;

  if (!holdsData(report)) {
    const personal = settings?.enabled ? "recording" : "off";
    const { title, text } = WITHOUT_DATA[report.scope === "aggregate" ? "aggregate" : personal];
    return (
      <EmptyState icon={<ChartColumn size={28} strokeWidth={1.5} />} title={title}>
        <p>{text}</p>
        <p className="mt-2 text-faint text-xs">数据少时只展示事实，积累足够样本后再给出优化建议。</p>
      </EmptyState>
    );
  }

  return (
    <div
      aria-busy={isLoading}
      className={classes("flex flex-col gap-4 transition-opacity", isLoading && "opacity-60")}
    >
      {settings?.enabled === false && <p className="text-muted text-sm">记录已暂停，以下是已保留的数据。</p>}
      <SummaryFigures report={report} wording={wording} />
      <Insights insights={report.insights} wording={wording} />
      <UsageCharts report={report} />
    </div>
  );
}
