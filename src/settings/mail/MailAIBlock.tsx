/*
 * Shows whether the platform's AI is configured and lets the user edit the mail AI switches. What
 * is displayed is layered on each render: defaults, then the loaded config, then edits not yet
 * saved. Flipping a switch changes just the local edits; nothing is sent until the save button is
 * pressed, which lays those edits over a newly fetched config and sends the switches together.
 */
import type { MailAISwitches } from "common/mail";
import { useState } from "react";
import { api, fresh } from "@/core/api";
import { useAction, useLoad } from "@/core/async";
import { Badge, Button, Notice, Switch, useToast } from "@/core/ui";
import { SettingsRow } from "../SettingsRow";
import { TitledCard } from "../TitledCard";
import { LoadFailure, LoadingCard } from "./cards";

const SWITCHES = [
  { field: "auto_classify", title: "自动分类", description: "同步邮件后自动按工作/个人/广告等分类" },
  { field: "auto_summarize", title: "自动摘要", description: "为每封邮件生成一句话摘要" },
  {
    field: "auto_reply_enabled",
    title: "自动回复",
    description: "根据规则自动回复符合条件的邮件（需配置规则）",
  },
] as const;

const PRIVACY = [
  "邮箱凭证使用 AES-256-GCM 加密后存储，仅服务端在授权操作时解密",
  "AI 处理通过 HTTPS 传输，仅发送完成所选功能所需的邮件内容",
  "邮件正文仅在生成回复时发送给 AI，不会持久化存储",
  "所有数据存储在本地 SQLite 数据库，不经过第三方",
];

/**
 * Uses ?? so that a stored false survives and only a missing field takes its default. With no
 * config at all the result is true, true, false, so automatic replies start off. Other fields,
 * such as configured, are left out and so are not sent back on saving.
 */
const switchesOf = (config?: Partial<MailAISwitches>): MailAISwitches => ({
  auto_classify: config?.auto_classify ?? true,
  auto_summarize: config?.auto_summarize ?? true,
  auto_reply_enabled: config?.auto_reply_enabled ?? false,
});

export function MailAIBlock() {
  const toast = useToast();
  const config = useLoad("config", api.mail.getAIConfig, { failure: "邮箱 AI 配置加载失败" });
  const saving = useAction("保存失败");
  // Holds only the fields the user has flipped, so the untouched ones keep following the loaded
  // config.
  const [changes, setChanges] = useState<Partial<MailAISwitches>>({});
  const switches = { ...switchesOf(config.data), ...changes };

  function flip(field: keyof MailAISwitches, isOn: boolean) {
    const question = "自动回复可能代表你向外部联系人发送邮件。确认开启此全局能力？";
    // Asks only when replies are being turned on. Declining returns before any state changes, so
    // the switch stays off.
    if (field === "auto_reply_enabled" && isOn && !confirm(question)) return;
    setChanges({ ...changes, [field]: isOn });
  }

  const save = () =>
    saving.run(async () => {
      // Another device may have switched the replies off since this page was opened.
      const saved = { ...switchesOf(await fresh(api.mail.getAIConfig)), ...changes };
      await api.mail.saveAIConfig(saved);
      // Spread over the known config, so that fields outside the switches, such as configured, are
      // kept.
      config.patch((known) => ({ ...known, ...saved }));
      // Each accepted flip makes a new object, so identity tells whether the user flipped
      // something while the save was running. If so, the edits stay for the next save.
      setChanges((latest) => (latest === changes ? {} : latest));
      toast.success("保存成功");
      config.reload();
    });

  // Asks for missing data as well, so a reload after saving does not replace the switches with the
  // loading card.
  if (config.isLoading && !config.data) return <LoadingCard />;
  return (
    <>
      <TitledCard
        title="平台 AI 服务"
        aside={config.data?.configured && <Badge tone="success">已配置</Badge>}
      >
        <LoadFailure {...config} />
        <div className="space-y-3 px-4 pb-4">
          <p className="text-muted text-sm">
            邮箱 AI 使用系统统一配置的模型。模型和密钥由管理员在管理后台维护，个人无需配置。
          </p>
          {!config.data?.configured && <Notice tone="warning">平台 AI 暂不可用，请联系管理员。</Notice>}
        </div>
      </TitledCard>
      <TitledCard title="AI 功能开关">
        {SWITCHES.map(({ field, title, description }) => (
          <SettingsRow key={field} title={title} desc={description}>
            <Switch aria-label={title} checked={switches[field]} onChange={(isOn) => flip(field, isOn)} />
          </SettingsRow>
        ))}
        <div className="flex justify-end border-line border-t px-4 py-3">
          {/* Before a load has succeeded the switches show defaults, which must not replace the real ones. */}
          <Button kind="primary" busy={saving.isBusy} disabled={!config.data} onClick={save}>
            {saving.isBusy ? "保存中..." : "保存设置"}
          </Button>
        </div>
      </TitledCard>
      <Notice role="note" title="安全与隐私">
        {PRIVACY.map((line) => (
          <p key={line} className="text-muted">
            · {line}
          </p>
        ))}
      </Notice>
    </>
  );
}
