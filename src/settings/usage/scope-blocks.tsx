/*
 * Two panels that tell what a usage report covers, both drawn by one shared block. The aggregate
 * panel is fixed text. The recording panel takes its title, its line and its switch from the usage
 * hook's state, and a click on the switch calls the hook's toggle.
 */
import { Pause, Play } from "lucide-react";
import type { ReactNode } from "react";
import { Button, classes } from "@/core/ui";
import { holdsData } from "./report-rules";
import type { Usage } from "./useUsage";

interface ScopeBlockProps {
  label: string;
  title: string;
  line: string;
  isHighlighted?: boolean;
  action?: ReactNode;
  children: string;
}

const ScopeBlock = ({ label, title, line, isHighlighted, action, children }: ScopeBlockProps) => (
  <section
    aria-label={label}
    className={classes("rounded-lg p-4 transition-colors", isHighlighted ? "bg-accent-soft" : "bg-panel")}
  >
    <div className="flex items-start justify-between gap-3">
      <div>
        <h2 className="font-medium">{title}</h2>
        <p className="text-muted text-sm">{line}</p>
      </div>
      {action}
    </div>
    <p className="mt-2 text-muted text-xs leading-5">{children}</p>
  </section>
);

export const AggregateScope = () => (
  <ScopeBlock
    label="匿名汇总范围"
    title="匿名汇总，面向软件改进"
    line="匿名汇总开启过记录的账号，不展示用户身份或原始操作明细。"
  >
    仅包含自愿开启记录后采集的数据，不能代表未开启记录的用户。用于观察模块分布、导航切换和交互负担；数据操作可能包含自动保存和同步。
  </ScopeBlock>
);

/**
 * The order matters: nothing is said about recording until the settings are there. With recording
 * off, a report with counts must come from earlier recording, so it reads as paused; no report, or
 * one with only zeros, gives the invitation to start.
 */
function titleOf({ settings, report }: Usage) {
  if (!settings) return "正在读取记录设置";
  if (settings.enabled) return "使用记录已开启";
  return report && holdsData(report) ? "使用记录已暂停" : "开启记录，开始了解你的使用习惯";
}

export function RecordingSettings({ usage }: { usage: Usage }) {
  const { settings, running } = usage;
  // Also false while the settings load; the title then says that they are being read, and the
  // button stays disabled.
  const isOn = settings?.enabled ?? false;
  return (
    <ScopeBlock
      label="使用记录设置"
      title={titleOf(usage)}
      line={
        isOn
          ? `只分析当前账号，最多保留 ${settings?.retention_days} 天。可以随时暂停。`
          : "默认关闭，开启后从现在开始积累，不推断过去的使用情况。"
      }
      isHighlighted={isOn}
      action={
        <Button
          role="switch"
          aria-label="使用习惯记录"
          aria-checked={isOn}
          kind={isOn ? "plain" : "primary"}
          icon={isOn ? <Pause size={14} /> : <Play size={14} />}
          busy={running === "toggle"}
          disabled={!settings || running !== undefined}
          onClick={usage.toggle}
        >
          {isOn ? "暂停记录" : "开启记录"}
        </Button>
      }
    >
      仅记录模块、操作类型、时间与活跃秒数，不记录正文、输入内容或密码。嵌入的邮箱和密码库仅统计入口停留。
    </ScopeBlock>
  );
}
