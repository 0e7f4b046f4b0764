/*
 * Shows a checkbox that turns mail AI off as a whole and, while AI is on, one switch for each kind
 * of background work. Each component here calls `useAiSettings` itself instead of being given
 * props, and they agree because that hook lays the saves under way over the stored settings. A
 * click therefore runs through `save`, shows in the whole tab at once, and falls back to the
 * stored value when the save fails.
 */
import { Ban, FileText, Info, Reply, Tags } from "lucide-react";
import { toast } from "sonner";
import { classes } from "@/core/ui/classes";
import { Checkbox, Switch } from "../../core/kit/controls";
import {
  Description,
  descriptionIdOf,
  SettingsGroup,
  SettingsRow,
  SettingsSectionHeader,
} from "../settings-card";
import { useAiSettings } from "./useAiSettings";

/**
 * Text for display only, shown while AI is off. Each text is also its React key, so no two may be
 * alike.
 */
const WHAT_STOPS = [
  "邮件 AI 助手",
  "AI compose and subject lines",
  "Smart search",
  "Thread summaries and sender research",
  "Auto labels and reply drafts on new mail",
  "邮件自然语言搜索",
];

/**
 * The first item is a field of the AI settings: it is read as `settings[key]` and written as `{
 * [key]: isOn }`. `as const` keeps it a literal type, without which that lookup would not
 * type-check.
 */
const BACKGROUND_WORK = [
  ["summaries", FileText, "会话摘要", "生成新邮件与打开会话的摘要。"],
  ["autoLabels", Tags, "自动标签", "根据标签名称和适用说明标记新邮件。"],
  ["replyDrafts", Reply, "回复草稿", "为新邮件生成可编辑回复，保存到服务器草稿箱，不自动发送。"],
] as const;

function AiKillSwitch() {
  const { settings, save, isLoading } = useAiSettings();
  // The box has already moved when this waits, so only the toast depends on the result. A failure
  // has its own toast in `useAiSettings`, and so false needs no branch here.
  async function change(disabled: boolean) {
    if (await save({ disabled }))
      toast.success(disabled ? "AI features turned off" : "AI features turned back on");
  }

  return (
    <div
      className={classes(
        "mail-settings-card mail-settings-row relative items-start",
        settings.disabled && "border-danger/50 bg-danger-soft",
      )}
    >
      <Checkbox
        id="ai-disabled"
        className="z-1 mt-0.5 checked:border-danger checked:bg-danger"
        checked={settings.disabled}
        disabled={isLoading}
        onCheckedChange={change}
      />
      <div className="flex-1">
        <label
          htmlFor="ai-disabled"
          className="mail-settings-title cursor-pointer after:absolute after:inset-0"
        >
          关闭邮件 AI
        </label>
        <Description className="mt-0.5">
          {settings.disabled ? "邮件 AI 已关闭。" : "关闭摘要、写信、智能搜索与后台处理，保留设置。"}
        </Description>
        {settings.disabled && (
          <ul className="mt-3 grid gap-1.5 text-muted text-sm sm:grid-cols-2">
            {WHAT_STOPS.map((feature) => (
              <li key={feature} className="flex items-center gap-2">
                <Ban className="size-3.5 shrink-0 text-danger" />
                {feature}
              </li>
            ))}
          </ul>
        )}
      </div>
    </div>
  );
}

/**
 * The id ties the row, its switch and its description together, as in `ai-autoLabels`. A switch
 * sends its own field alone, which is merged into the settings at save time, so two quick clicks
 * on different switches both hold.
 */
function AiBackgroundToggles() {
  const { settings, save, isLoading } = useAiSettings();
  return (
    <SettingsGroup>
      {BACKGROUND_WORK.map(([key, icon, title, description]) => (
        <SettingsRow key={key} controlId={`ai-${key}`} icon={icon} title={title} description={description}>
          <Switch
            id={`ai-${key}`}
            aria-describedby={descriptionIdOf(`ai-${key}`)}
            checked={settings[key]}
            disabled={isLoading}
            onCheckedChange={(isOn) => save({ [key]: isOn })}
          />
        </SettingsRow>
      ))}
    </SettingsGroup>
  );
}

export function AiFeaturesTab() {
  // Counts a change under way too: the rest of the tab goes at the click, and comes back if the
  // save fails.
  const isOff = useAiSettings().settings.disabled;
  return (
    <>
      <AiKillSwitch />
      {!isOff && (
        <>
          <Description className="mail-settings-card px-4 py-3">
            使用应用统一配置的 AI 模型。费用和额度以模型服务为准；尚未配置时，请先在应用管理后台配置模型。
          </Description>
          <SettingsSectionHeader title="后台 AI" description="收到新邮件时自动处理。" className="mt-2" />
          <AiBackgroundToggles />
          <p className="flex gap-1.5 text-faint text-xs">
            <Info className="mt-px size-3.5 shrink-0" />
            后台处理跳过自己发送、垃圾箱和营销分类中的邮件。
          </p>
        </>
      )}
    </>
  );
}
