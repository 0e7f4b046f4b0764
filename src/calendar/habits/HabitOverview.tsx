/*
 * Sums up the habits at the top of the page: today's progress, recent activity and, if there are
 * weekly habits, how many have met their target.
 */
import type { Habit } from "common/habits";
import { classes, Progress } from "@/core/ui";
import { Figure } from "./pieces";
import { overviewOf } from "./rules";

/** Stays blank until the habits are known. */
export function HabitOverview({ habits, today }: { habits: Habit[] | undefined; today: string }) {
  // Unknown habits are counted as an empty list. The content is then rendered but invisible, so
  // the panel already takes up its space.
  const {
    planned: { all, done },
    weekly,
    recent,
  } = overviewOf(habits ?? [], today);
  // With 2 of 5 done this says 3 are left. Zero of zero would also count as finished, so the text
  // for a day without plans is chosen before this one. The progress bar divides by at least 1,
  // which gives 0 percent there instead of `NaN`.
  const encouragement =
    done === all ? "今天的计划已经完成，做得好。" : `还剩 ${all - done} 项，按自己的节奏来。`;
  return (
    <section
      aria-label="习惯概览"
      className={classes(
        "grid items-center gap-x-10 gap-y-4 rounded-xl bg-panel p-4 md:grid-cols-2 md:p-5",
        !habits && "*:invisible",
      )}
    >
      <div className="text-muted text-sm">
        <p className="text-faint text-xs">今日进度</p>
        <p>
          <strong className="font-semibold text-2xl text-ink tabular-nums">{done}</strong> / {all}{" "}
          项计划已完成
        </p>
        <Progress
          label="今日完成进度"
          percent={(100 * done) / (all || 1)}
          count={{ done, all: all || 1 }}
          className="my-2"
        />
        <p>{all === 0 ? "今天没有计划打卡的习惯" : encouragement}</p>
      </div>
      <div className="flex gap-4">
        <Figure value={recent.days} unit="/ 7 天" caption="最近有行动" />
        <Figure value={recent.actions} unit="次" caption="最近打卡" />
        {weekly.all > 0 && <Figure value={weekly.done} unit={`/ ${weekly.all}`} caption="本周目标达成" />}
      </div>
    </section>
  );
}
