/*
 * Shows the settings of the Feishu task sync, whose one choice is whether completed tasks are
 * included. TASKS supplies the calls and messages to useAutomation, and AutomationBox draws the
 * switch, status and sync button from the control it returns. The message after a sync and the
 * status line are built from the same counts.
 */
import type { FeishuTaskAutomation } from "common/connectors";
import { api } from "@/core/api";
import { Checkbox } from "@/core/ui";
import { AutomationBox } from "./AutomationBox";
import { type AutomationKind, useAutomation } from "./useAutomation";
import type { FeishuConnection } from "./useFeishuConnection";

/**
 * Gives the parts unjoined, since the message and the status line use different separators. A
 * status of { created: 2, pushed: 1 } gives "导入 2", "更新 0" and "推送 1". Skipped tasks are mentioned
 * only when their number is above 0.
 */
const countsOf = (status: FeishuTaskAutomation["status"] = {}) => {
  const { created = 0, updated = 0, pushed = 0, skipped_access_denied: skipped } = status;
  return [
    `导入 ${created}`,
    `更新 ${updated}`,
    `推送 ${pushed}`,
    ...(skipped ? [`跳过无权限 ${skipped}`] : []),
  ];
};

const TASKS: AutomationKind<FeishuTaskAutomation> = {
  key: "tasks",
  read: api.feishu.taskAutomation,
  save: api.feishu.saveTaskAutomation,
  sync: api.feishu.syncTasksNow,
  texts: {
    switchedOn: "任务自动同步已开启，正在执行首次同步",
    saved: "任务自动化流程已保存",
    saveFailure: "保存任务自动化流程失败",
    syncFailure: "同步飞书任务失败，请更新授权权限后重试",
  },
  synced: (status) => `飞书任务同步完成：${countsOf(status).join("，")}`,
};

interface TaskAutomationProps {
  automation: FeishuTaskAutomation;
  connection: FeishuConnection;
}

export function TaskAutomation({ automation, connection }: TaskAutomationProps) {
  // The control's change saves at once, so the checkbox below has no separate step to submit.
  const control = useAutomation(TASKS, automation, connection);
  return (
    <AutomationBox
      title="自动化流程：飞书任务"
      text="飞书任务以“飞书”来源标签同步，不会自动创建清单；清单始终由你自己创建和整理。"
      counts={countsOf(automation.status).join(" · ")}
      syncLabel="同步任务"
      control={control}
    >
      <div className="flex flex-wrap items-center gap-x-8 text-sm">
        <dl className="flex gap-2">
          <dt className="font-medium text-muted">同步方式</dt>
          <dd>近实时（约 1 分钟）</dd>
        </dl>
        <Checkbox
          checked={automation.include_completed}
          disabled={control.isSaving}
          onChange={(include_completed) => control.change({ include_completed })}
        >
          同步已完成任务历史
        </Checkbox>
      </div>
    </AutomationBox>
  );
}
