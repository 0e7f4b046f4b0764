/*
 * Shows the settings of the Feishu calendar sync: how often it runs and how many days back and
 * ahead it reaches. CALENDAR gives useAutomation the calendar's calls and messages, and the
 * resulting control drives both the shared AutomationBox and the menus here. Each menu saves its
 * own field as soon as it changes.
 */
import type { FeishuCalendarAutomation } from "common/connectors";
import { api } from "@/core/api";
import { Field, Select } from "@/core/ui";
import { AutomationBox } from "./AutomationBox";
import { type AutomationKind, useAutomation } from "./useAutomation";
import type { FeishuConnection } from "./useFeishuConnection";

const CALENDAR: AutomationKind<FeishuCalendarAutomation> = {
  key: "calendar",
  read: api.feishu.calendarAutomation,
  save: api.feishu.saveCalendarAutomation,
  sync: api.feishu.syncCalendarNow,
  texts: {
    switchedOn: "日历自动同步已开启，正在执行首次同步",
    saved: "自动化流程已保存",
    saveFailure: "保存自动化流程失败",
    syncFailure: "同步飞书日历失败，请更新授权权限后重试",
  },
  // The counts default to 0, so a status without them still gives a whole sentence.
  synced: ({ created = 0, updated = 0 }) => `飞书日历同步完成：新增 ${created}，更新 ${updated}`,
};

/**
 * Each field names a property of the automation, used both to read the value and as the key of the
 * patch. The option keys are integers, which Object.entries lists in ascending order as strings.
 * The menu converts them back, so choosing "30" for the frequency sends { interval_minutes: 30 }.
 */
const MENUS = [
  {
    field: "interval_minutes",
    label: "同步频率",
    options: { 15: "每 15 分钟", 30: "每 30 分钟", 60: "每小时", 180: "每 3 小时", 1440: "每天" },
  },
  {
    field: "past_days",
    label: "同步过去",
    options: { 0: "不含历史", 7: "最近 7 天", 14: "最近 14 天", 30: "最近 30 天" },
  },
  {
    field: "future_days",
    label: "同步未来",
    options: { 7: "未来 7 天", 30: "未来 30 天", 90: "未来 90 天", 180: "未来 180 天" },
  },
] as const;

interface CalendarAutomationProps {
  automation: FeishuCalendarAutomation;
  connection: FeishuConnection;
}

export function CalendarAutomation({ automation, connection }: CalendarAutomationProps) {
  const control = useAutomation(CALENDAR, automation, connection);
  // Read from the automation passed in, which useAutomation renews through the connection, so the
  // counts follow each sync without state here.
  const { created = 0, updated = 0 } = automation.status ?? {};
  return (
    <AutomationBox
      title="自动化流程：飞书日历"
      text="连接完成后，按计划把飞书日程自动同步到软件日历；同一日程只会更新，不会重复创建。"
      counts={`新增 ${created} · 更新 ${updated}`}
      syncLabel="立即同步"
      control={control}
    >
      <div className="grid grid-cols-2 gap-3 sm:grid-cols-3">
        {MENUS.map(({ field, label, options }) => (
          <Field key={field} label={label} className="max-sm:first:col-span-2">
            {(ids) => (
              <Select
                {...ids}
                value={automation[field]}
                disabled={control.isSaving}
                onChange={({ target }) => control.change({ [field]: Number(target.value) })}
              >
                {Object.entries(options).map(([value, text]) => (
                  <option key={value} value={value}>
                    {text}
                  </option>
                ))}
              </Select>
            )}
          </Field>
        ))}
      </div>
    </AutomationBox>
  );
}
