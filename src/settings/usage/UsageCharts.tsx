import {
  formatFigure as figure,
  type UsageDailyStat,
  type UsageModuleStat,
  type UsageReport,
} from "common/usage";
import { useState } from "react";
import { classes, Progress } from "@/core/ui";
import { Card } from "./Card";
import { dottedDay } from "./report-rules";

const LOWEST_BAR_PERCENT = 2;

function ModuleRow({ label, share_percent, ...used }: UsageModuleStat) {
  return (
    <li className="flex flex-col gap-1">
      <p className="flex justify-between text-sm">
        {label}
        <span className="font-medium tabular-nums">
          {figure(share_percent)}
          <small className="font-normal text-faint">%</small>
        </span>
      </p>
      <Progress label={`${label}使用占比 ${figure(share_percent)}%`} percent={share_percent} />
      <p className="text-faint text-xs">
        {figure(used.active_minutes)} 分钟 · {figure(used.visits)} 次访问 · {figure(used.actions)} 次点击 ·{" "}
        {figure(used.service_operations)} 次数据操作
      </p>
    </li>
  );
}

const DayDetail = ({ date, active_minutes, visits, actions, service_operations }: UsageDailyStat) => (
  <div aria-live="polite" className="rounded-md bg-panel px-3 py-2 text-muted text-sm tabular-nums">
    <p className="flex justify-between gap-3 text-ink">
      <span>{dottedDay(date)}</span>
      <span className="font-medium">{figure(active_minutes)} 分钟活跃</span>
    </p>
    <p className="flex flex-wrap justify-between gap-x-3">
      <span>
        {figure(visits)} 次访问 · {figure(actions)} 次点击
      </span>
      <span>{figure(service_operations)} 次数据操作</span>
    </p>
  </div>
);

function DailyChart({ daily, start_date, end_date }: UsageReport) {
  const [clicked, setClicked] = useState<string>();
  const selected = daily.find(({ date }) => date === clicked) ?? daily.at(-1);
  const scale = Math.max(1, ...daily.map(({ active_minutes }) => active_minutes));
  return (
    <Card title="每天的活跃时长" caption="点击日期柱查看当天记录；后台停留不计入活跃时长。">
      <div>
        <fieldset
          aria-label="每日活跃时长"
          className={classes("flex h-36 min-w-0", daily.length > 30 ? "gap-px" : "gap-1")}
        >
          {daily.map(({ date, active_minutes, visits, actions }) => (
            <button
              key={date}
              type="button"
              aria-pressed={date === selected?.date}
              aria-label={`${dottedDay(date)}，${figure(active_minutes)}分钟，${figure(visits)}次访问，${figure(actions)}次点击`}
              title={`${dottedDay(date)} · ${figure(active_minutes)} 分钟`}
              className="group flex min-w-0 flex-1 items-end rounded-t-sm hover:bg-hover"
              onClick={() => setClicked(date)}
            >
              <span
                className="w-full rounded-t-xs bg-accent/35 group-aria-pressed:bg-accent"
                style={{ height: `${Math.max(LOWEST_BAR_PERCENT, (100 * active_minutes) / scale)}%` }}
              />
            </button>
          ))}
        </fieldset>
        <p className="mt-1 flex justify-between text-faint text-xs tabular-nums">
          <span>{dottedDay(start_date)}</span>
          <span>{dottedDay(end_date)}</span>
        </p>
      </div>
      {selected && <DayDetail {...selected} />}
      <p className="text-faint text-xs">活跃时长是前台使用的估算值，不代表工作或专注时长。</p>
    </Card>
  );
}

export const UsageCharts = ({ report }: { report: UsageReport }) => (
  <div className="grid @2xl:grid-cols-2 items-start gap-4">
    <Card title="模块使用分布" caption="优先按活跃时长占比；尚无时长时按访问和点击占比。">
      <ul className="flex flex-col gap-3">
        {report.modules.map((stat) => (
          <ModuleRow key={stat.module} {...stat} />
        ))}
      </ul>
    </Card>
    <DailyChart {...report} />
  </div>
);
