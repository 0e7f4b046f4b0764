/*
 * Reads up to four remarks out of usage figures, in a fixed order. Too little use gives an empty
 * list; beyond that each check stands alone, so several can apply at once. Where a check looks for
 * a module it takes the first that fits, so the order of `modules` decides which one is named.
 * `isAggregate` changes only the wording of suggestions.
 */
import {
  formatFigure as figure,
  type UsageInsight,
  type UsageModuleStat,
  type UsageSummary,
} from "common/usage";

/** Below these the figures are shown and nothing is read into them. */
const LEAST_DAYS = 3;
const LEAST_MINUTES = 30;
/**
 * Averages per visit say little after a few visits, so such modules are left out of `visited`; the
 * check for the leading module still sees them.
 */
const LEAST_VISITS = 10;

const MANY_SWITCHES_AN_HOUR = 30;
const MANY_CLICKS_A_VISIT = 20;
const LEADING_PERCENT = 40;
const SHORT_STAY_SECONDS = 10;

export function insightsOf(summary: UsageSummary, modules: UsageModuleStat[], isAggregate: boolean) {
  const { active_days, active_minutes, module_switches } = summary;
  const insights: UsageInsight[] = [];
  // Falling short in one of the two is enough. This also keeps `active_minutes` above zero for the
  // division below.
  if (active_days < LEAST_DAYS || active_minutes < LEAST_MINUTES) return insights;
  const visited = modules.filter(({ visits }) => visits >= LEAST_VISITS);

  // 45 switches in 90 minutes make 30 an hour, which just counts. Rounding comes first, so 29.5
  // counts too.
  const switchesAnHour = Math.round((60 * module_switches) / active_minutes);
  if (switchesAnHour >= MANY_SWITCHES_AN_HOUR) {
    insights.push({
      id: "frequent-switching",
      kind: "improve",
      title: "模块切换比较频繁",
      evidence: `${figure(active_minutes)} 分钟内切换了 ${figure(module_switches)} 次，约每小时 ${switchesAnHour} 次。`,
      suggestion: isAggregate
        ? "可以检查常一起使用的模块之间是否缺少直达入口。"
        : "可以把同一模块的事情集中处理，查找内容时用全局搜索直达。",
    });
  }

  const laborious = visited.find(({ actions, visits }) => actions / visits >= MANY_CLICKS_A_VISIT);
  if (laborious) {
    insights.push({
      id: "many-clicks",
      kind: "improve",
      title: `「${laborious.label}」的点击较多`,
      evidence: `${figure(laborious.visits)} 次访问中共点击 ${figure(laborious.actions)} 次。`,
      suggestion: isAggregate
        ? "可以检查这里的常用操作能否减少步骤。"
        : "留意其中重复的步骤，看看能否合并处理或交给 Agent。",
    });
  }

  // The first module is taken as the leading one, so the list has to arrive with the largest share
  // in front.
  const [leading] = modules;
  if (leading && leading.share_percent >= LEADING_PERCENT) {
    insights.push({
      id: "leading-module",
      kind: "strength",
      title: `时间主要花在「${leading.label}」`,
      evidence: `活跃 ${figure(leading.active_minutes)} 分钟，占全部活跃时长的 ${leading.share_percent}%。`,
      suggestion: isAggregate ? "这里的改进会影响最多的使用时间。" : "可以把它放在导航中最顺手的位置。",
    });
  }

  // 2 minutes over 12 visits are exactly 10 seconds each and pass; over 13 visits they are about 9
  // and count as short.
  const brief = visited.find((one) => (60 * one.active_minutes) / one.visits < SHORT_STAY_SECONDS);
  if (brief) {
    insights.push({
      id: "short-stays",
      kind: "observe",
      title: `「${brief.label}」常被打开，但停留很短`,
      evidence: `${figure(brief.visits)} 次访问合计活跃 ${figure(brief.active_minutes)} 分钟。`,
      suggestion: "可能只是快速查看，也可能是路过，可以再观察一段时间。",
    });
  }
  return insights;
}
