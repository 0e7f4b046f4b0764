/*
 * Shows the to-do settings as a column of rows, where a choice is written to the preferences as
 * soon as it is made. Rows that map one menu to one stored string use PreferenceMenu or
 * PreferenceToggle. The sorting, grouping and quadrant rows use MenuRow instead, because their
 * value is normalised or put together from several preferences. The smart view row keeps a JSON
 * object in a single preference and edits one key of it at a time.
 */
import { parseJsonObject } from "common/json";
import { usePreferences } from "@/core/preferences";
import { normaliseTodoGroupBy, normaliseTodoSortBy, parseSmartViewVisibility } from "@/tasks";
import { SettingsRow } from "../SettingsRow";
import { ChoiceMenu, MenuRow, PreferenceMenu, PreferenceToggle } from "./preference-rows";

const VIEWS = Object.entries({ today: "今天", tomorrow: "明天", week: "最近 7 天", all: "全部待办" });
const SORTINGS = Object.entries({
  order: "手动排序",
  priority: "优先级",
  due: "截止日期",
  created: "创建时间",
  modified: "修改时间",
  title: "标题",
});
const GROUPINGS = Object.entries({
  default: "默认分组",
  none: "不分组",
  time: "时间",
  list: "清单",
  priority: "重要/紧急",
  tag: "标签",
});
/**
 * Written as pairs because object keys that look like integers are enumerated first: as an object,
 * "0" would move ahead of "" and the choice of no reminder would lose its place at the top.
 */
const REMINDERS = [
  ["", "不提醒"],
  ["0", "准时"],
  ["5m", "提前 5 分钟"],
  ["15m", "提前 15 分钟"],
  ["30m", "提前 30 分钟"],
  ["1h", "提前 1 小时"],
  ["1d", "提前 1 天"],
] as const;
/**
 * Each key is importance, then urgency: "low-high" is unimportant but urgent. TaskPreferences
 * joins and splits its two preferences in this order.
 */
const QUADRANTS = Object.entries({
  "high-high": "重要且紧急",
  "high-low": "重要不紧急",
  "low-high": "紧急不重要",
  "low-low": "不重要不紧急",
});
const SMART_VIEWS = [
  ["today", "今天"],
  ["tomorrow", "明天"],
  ["week", "未来7天"],
  ["assigned", "分配给我"],
  ["overdue", "已逾期"],
  ["completed", "已完成"],
] as const;
const VISIBILITIES = Object.entries({ show: "显示", nonempty: "有内容时", hide: "隐藏" });

function SmartViewRow() {
  const { getPref, editPrefs } = usePreferences();
  const shown = parseSmartViewVisibility(getPref("todoSmartViewVisibility", "{}"));
  return (
    <SettingsRow title="智能清单显示" desc="可始终显示、隐藏，或仅在有任务时显示；“全部”始终保留">
      <div className="grid w-full grid-cols-2 gap-x-3 gap-y-2 sm:w-72">
        {SMART_VIEWS.map(([view, label]) => (
          <div key={view}>
            <p className="pb-1 text-muted text-xs">{label}</p>
            <ChoiceMenu
              label={label}
              choices={VISIBILITIES}
              value={shown[view]}
              onChange={(value) =>
                editPrefs((read) => {
                  // Reads through the callback's own reader and merges into the whole object, so
                  // the other views keep their settings. With {"today":"hide"} stored, choosing
                  // "show" for week stores {"today":"hide","week":"show"}.
                  const stored = parseJsonObject(read("todoSmartViewVisibility", "{}"));
                  return { todoSmartViewVisibility: JSON.stringify({ ...stored, [view]: value }) };
                })
              }
            />
          </div>
        ))}
      </div>
    </SettingsRow>
  );
}

export function TaskPreferences() {
  const { getPref, setPrefs } = usePreferences();
  function chooseQuadrant(quadrant: string) {
    // "high-low" gives importance "high" and urgency "low". The defaults apply only when a part is
    // missing, not when it is an empty string.
    const [importance = "low", urgency = "low"] = quadrant.split("-");
    setPrefs({ todoDefaultImportance: importance, todoDefaultUrgency: urgency });
  }
  return (
    <>
      <PreferenceMenu
        name="todoDefaultView"
        title="进入待办时显示"
        desc="选择默认打开的任务范围"
        choices={VIEWS}
      />
      <MenuRow
        title="默认排序方式"
        desc="进入待办页面时自动使用"
        choices={SORTINGS}
        value={normaliseTodoSortBy(getPref("todoSortBy"))}
        onChange={(todoSortBy) => setPrefs({ todoSortBy })}
      />
      <MenuRow
        title="默认分组方式"
        desc="默认将待办与日历订阅分开，也可按日期、清单、优先级或标签分组"
        choices={GROUPINGS}
        value={normaliseTodoGroupBy(getPref("todoGroupBy"), getPref("todoGroupingVersion"))}
        onChange={(todoGroupBy) => setPrefs({ todoGroupBy, todoGroupingVersion: "1" })}
      />
      <PreferenceToggle
        isSwitch
        name="todoDefaultDateToday"
        title="无日期任务默认设为今天"
        desc="有明确日期或时间时按输入保存；没有日期时自动进入今天"
      />
      <PreferenceMenu
        name="todoDefaultReminder"
        title="新任务默认提醒"
        desc="快速添加任务时自动采用，仍可在详情中单独修改"
        choices={REMINDERS}
      />
      <MenuRow
        title="新任务默认四象限"
        desc="仅作为快速添加的初始值，不改变已有任务"
        choices={QUADRANTS}
        value={`${getPref("todoDefaultImportance")}-${getPref("todoDefaultUrgency")}`}
        onChange={chooseQuadrant}
      />
      <SmartViewRow />
    </>
  );
}
