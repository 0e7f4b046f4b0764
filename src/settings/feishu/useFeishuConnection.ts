/*
 * Loads the state of the Feishu connection and carries out the steps that establish it: create an
 * app, authorise it, confirm. The steps that open Feishu's page set awaited; polling ends the wait
 * for the app, while the authorisation waits for the user's confirm. The loaded data holds the
 * status and, once authorised, the choices, which other components change through show.
 */
import type {
  FeishuCalendarAutomation,
  FeishuCliStatus,
  FeishuModuleSelection,
  FeishuTaskAutomation,
} from "common/connectors";
import { useState } from "react";
import { api, fresh } from "@/core/api";
import { useAction, useAttempt, useLoad, usePolling } from "@/core/async";
import { outsideAddress, useToast } from "@/core/ui";

/** What there is to choose once the user has authorised. */
export interface FeishuChoices {
  selection: FeishuModuleSelection;
  calendar: FeishuCalendarAutomation;
  tasks: FeishuTaskAutomation;
}

export const feishuName = (name?: string) => name || "飞书用户";

async function readAll(): Promise<{ status: FeishuCliStatus; choices?: FeishuChoices }> {
  const status = await api.feishu.cliStatus();
  // The choices are read only with an authorisation, so their absence is a normal result and not a
  // failure.
  if (!status.authorized) return { status };
  const [selection, calendar, tasks] = await fresh(() =>
    Promise.all([api.feishu.cliModules(), api.feishu.calendarAutomation(), api.feishu.taskAutomation()]),
  );
  return { status, choices: { selection, calendar, tasks } };
}

/**
 * Takes the running request and not its address, so that the blank window can open before the
 * answer arrives.
 */
async function openVerification(asked: Promise<{ verification_url: string }>) {
  // At once: a browser lets a click open a window, and not what comes long after it.
  const page = window.open("", "_blank");
  try {
    const address = outsideAddress((await asked).verification_url);
    // No window means that the browser blocked it, so the address is tried directly.
    if (!page) return window.open(address, "_blank", "noopener,noreferrer");
    // Cut by hand because window.open returns null when given "noopener", which would leave no
    // window to send to the address.
    page.opener = null;
    page.location.replace(address);
  } catch (error) {
    // Otherwise a failed request would leave an empty tab behind.
    page?.close();
    throw error;
  }
}

export function useFeishuConnection() {
  const toast = useToast();
  const attempt = useAttempt();
  const load = useLoad("feishu", readAll, { failure: "飞书连接状态加载失败" });
  const { run, isBusy } = useAction();
  /** The step that the user is to confirm on Feishu's page. */
  const [awaited, setAwaited] = useState<"app" | "authorisation">();

  // Replaces the status alone and leaves any loaded choices in place.
  const showStatus = (status: FeishuCliStatus) => load.patch((data) => ({ ...data, status }));
  const step = (failure: string, work: () => Promise<void>) => () => run(() => attempt(failure, work));

  // Asks every two seconds until the status says configured, also while this tab is hidden, as it
  // is when the user is on Feishu's page. Clearing awaited is what stops it.
  usePolling({
    enabled: awaited === "app",
    everyMs: 2000,
    whileHidden: true,
    ask: api.feishu.cliStatus,
    take(status) {
      showStatus(status);
      if (!status.configured) return;
      setAwaited(undefined);
      toast.success("飞书 CLI 应用创建成功，请继续用户授权");
    },
  });

  return {
    load,
    awaited,
    isBusy: isBusy || awaited === "app",
    // Merges the change into the current choices, and does nothing to them when none are loaded.
    show: (change: (choices: FeishuChoices) => Partial<FeishuChoices>) =>
      load.patch((data) => ({
        ...data,
        choices: data.choices && { ...data.choices, ...change(data.choices) },
      })),
    /** After a failure: the authorisation may have expired. */
    recheck: () => api.feishu.cliStatus().then(showStatus, () => {}),
    createApp: step("启动飞书 CLI 配置失败", async () => {
      await openVerification(api.feishu.cliSetupStart());
      setAwaited("app");
    }),
    authorise: step("启动飞书 CLI 授权失败", async () => {
      await openVerification(api.feishu.cliAuthStart());
      setAwaited("authorisation");
    }),
    confirm: step("授权尚未完成，请确认后重试", async () => {
      const { name } = await api.feishu.cliAuthComplete();
      // Reloads before awaited is cleared, so the button does not fall back to asking for
      // authorisation while the choices are still being read. If the completion call throws,
      // awaited stays and the user can confirm again.
      await load.reload();
      setAwaited(undefined);
      toast.success(`飞书 CLI 已授权：${feishuName(name)}`);
    }),
  };
}

export type FeishuConnection = ReturnType<typeof useFeishuConnection>;
