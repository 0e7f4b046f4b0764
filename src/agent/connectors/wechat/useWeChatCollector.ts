/*
 * Holds the state and operations behind the WeChat collector panel. One load carries status,
 * knowledge meta, recent items and article service together; the binding code and the unsaved
 * filing target are kept beside it. Creating a code starts the polling, and a status that reports
 * a binding clears the code and so ends it.
 */
import type { FilingTarget, WeChatBindingCode, WeChatCollectorStatus } from "common/connectors";
import { useState } from "react";
import { api, fresh } from "@/core/api";
import { useAction, useAttempt, useLoad, usePolling } from "@/core/async";
import { useToast } from "@/core/ui";

const LOAD_FAILURE = "企业微信收集状态读取失败";

const readAll = () =>
  fresh(async () => {
    // All four reads must succeed: one failure rejects the whole, and no partial data gets
    // through.
    const [status, meta, recent, articleService] = await Promise.all([
      api.wechatCollector.status(),
      api.knowledge.meta(),
      api.wechatCollector.recent(),
      api.wechatCollector.articleServiceStatus(),
    ]);
    return { status, meta, recent, articleService };
  });

export function useWeChatCollector() {
  const toast = useToast();
  const attempt = useAttempt();
  const load = useLoad("wechat", readAll, { failure: LOAD_FAILURE });
  const { run, isBusy, busyWith } = useAction();
  const [code, setCode] = useState<WeChatBindingCode>();
  // Kept apart from the status, so that a poll leaves it alone.
  const [editedTarget, editTarget] = useState<FilingTarget>();

  // Replaces only the status and leaves the rest of the loaded data as it is.
  function showStatus(status: WeChatCollectorStatus) {
    load.patch((data) => ({ ...data, status }));
    if (status.binding.bound) setCode(undefined);
  }

  usePolling({
    enabled: code !== undefined,
    key: code?.code,
    everyMs: 3000,
    // The user is in another window while they send the code.
    whileHidden: true,
    ask: api.wechatCollector.status,
    take(status) {
      showStatus(status);
      if (!status.binding.bound) return;
      toast.success("微信绑定成功");
      // The binding has already been announced, so a failure here is ignored and the old list
      // stays.
      fresh(api.wechatCollector.recent).then(
        (recent) => load.patch((data) => ({ ...data, recent })),
        () => {},
      );
    },
  });

  const act = (name: string, failure: string, work: () => Promise<void>) =>
    run(() => attempt(failure, work), name);

  return {
    load,
    code,
    editedTarget,
    editTarget,
    isBusy,
    busyWith,
    // Does not go through run, so isBusy is left alone. A successful refresh drops an unsaved
    // target; a failed read throws before anything is changed.
    refresh: () =>
      attempt(LOAD_FAILURE, async () => {
        const data = await readAll();
        load.set(data);
        editTarget(undefined);
        if (data.status.binding.bound) setCode(undefined);
        toast.success("企业微信收集状态已刷新");
      }),
    createCode: () =>
      act("code", "生成绑定口令失败", async () => {
        setCode(await api.wechatCollector.createBindingCode());
        toast.success("绑定口令已生成，15 分钟内有效");
      }),
    saveRules: () =>
      act("save", "保存规则失败", async () => {
        // Spread order decides: the edited space and section override the stored ones, and the
        // other preferences are sent back as loaded.
        showStatus(
          await api.wechatCollector.updatePreferences({ ...load.data?.status.preferences, ...editedTarget }),
        );
        // Clears only the edit that was saved. If the user picked another section while the call
        // ran, current is a different object and is kept.
        editTarget((current) => (current === editedTarget ? undefined : current));
        toast.success("企业微信收集规则已保存");
      }),
    unbind: () =>
      act("disconnect", "解除绑定失败", async () => {
        if (!window.confirm("解除后，这个微信不能再向当前账号收集内容；已经收集的知识会保留。确定继续吗？"))
          return;
        showStatus(await api.wechatCollector.disconnect());
        editTarget(undefined);
        toast.success("微信绑定已解除");
      }),
  };
}

export type WeChatCollector = ReturnType<typeof useWeChatCollector>;
