/*
 * Holds the state behind a usage report, personal or aggregate: the chosen period, the settings,
 * the report and the outcome of the last action. Settings and report load separately, and the
 * settings load is switched off for the aggregate view. Toggling and clearing share one action, so
 * they also share its busy state and its error.
 */
import { useState } from "react";
import { useAction, useLoad } from "@/core/async";
import { messageOf } from "@/core/messageOf";
import { answersQuestion } from "./report-rules";
import { usageApi } from "./usageApi";

const failure = "使用报告加载失败，请稍后重试";

export type Usage = ReturnType<typeof useUsage>;

export function useUsage(aggregate: boolean) {
  const [days, setDays] = useState(30);
  // Part of the report's key, so that what was cleared is not shown while the next one loads.
  const [clearings, setClearings] = useState(0);
  const [message, setMessage] = useState("");
  const action = useAction(undefined, { inline: true });
  const settings = useLoad("settings", usageApi.settings, { failure, enabled: !aggregate });
  const ask = aggregate ? usageApi.aggregateReport : usageApi.report;
  // Going from 30 to 7 days turns the key "false 30 0" into "false 7 0", so chooseDays need not
  // reload the report itself.
  const report = useLoad(`${aggregate} ${days} ${clearings}`, () => ask(days), { failure });

  const act = (subject: "toggle" | "clear", otherwise: string, work: () => Promise<string>) =>
    action.run(async () => {
      setMessage("");
      try {
        setMessage(await work());
      } catch (error) {
        throw new Error(messageOf(error, otherwise));
      }
    }, subject);

  // A report for another question is withheld: with 7 days chosen, one for 30 days comes out as
  // undefined.
  return {
    days,
    message,
    settings: settings.data,
    report: report.data && answersQuestion(report.data, days, aggregate) ? report.data : undefined,
    isLoading: settings.isLoading || report.isLoading,
    running: action.busyWith as "toggle" | "clear" | undefined,
    error: action.error || settings.error || report.error,
    actionError: action.error,
    forgetActionError: action.clearError,
    chooseDays(chosen: number) {
      action.clearError();
      setDays(chosen);
      settings.reload();
    },
    reload() {
      action.clearError();
      settings.reload();
      report.reload();
    },
    toggle: () =>
      act("toggle", "记录设置保存失败，请重试", async () => {
        // Settings that have not loaded would count as off here and turn recording on, so the
        // switch stays disabled until they are there.
        const changed = await usageApi.setEnabled(!settings.data?.enabled);
        settings.set(changed);
        report.reload();
        return changed.enabled ? "记录已开启，从现在开始积累使用数据。" : "记录已暂停，已有报告仍可查看。";
      }),
    clear: () =>
      act("clear", "记录清除失败，请重试", async () => {
        settings.set(await usageApi.clear());
        setClearings((count) => count + 1);
        return "全部使用记录已清除。";
      }),
  };
}
