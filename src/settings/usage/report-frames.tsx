import { USAGE_PERIODS } from "common/usage";
import type { ReactNode } from "react";
import { Segmented } from "@/core/ui";
import { dottedDay } from "./report-rules";
import type { Usage } from "./useUsage";
import { USUAL_NOTES } from "./wordings";

const PERIODS = USAGE_PERIODS.map((days: number) => ({ value: days, label: `${days} 天` }));

/** What the report is about, and the choice of its days. */
export function ReportHead({ usage, title }: { usage: Usage; title: string }) {
  const { report, running } = usage;
  return (
    <div className="mt-2 flex flex-wrap items-end justify-between gap-3">
      <div>
        <h2 className="font-medium text-lg">{title}</h2>
        <p className="text-faint text-xs tabular-nums">
          {report
            ? `${dottedDay(report.start_date)} — ${dottedDay(report.end_date)} · ${report.time_zone}`
            : "按你的时区汇总"}
        </p>
      </div>
      <Segmented
        label="分析周期"
        className="@max-lg:w-full"
        options={PERIODS}
        value={usage.days}
        disabled={running !== undefined}
        onChange={usage.chooseDays}
      />
    </div>
  );
}

interface ReportFootProps {
  label: string;
  notes?: string[];
  children: ReactNode;
}

export const ReportFoot = ({ label, notes, children }: ReportFootProps) => (
  <section
    aria-label={label}
    className="flex flex-wrap items-start justify-between gap-x-3 border-line border-t pt-3"
  >
    <details className="min-w-0 flex-1 text-muted text-sm">
      <summary className="w-fit py-1.5 hover:text-ink max-md:py-3">统计范围与说明</summary>
      <ul className="list-disc pl-5">
        {(notes?.length ? notes : USUAL_NOTES).map((note) => (
          <li key={note}>{note}</li>
        ))}
      </ul>
    </details>
    {children}
  </section>
);
