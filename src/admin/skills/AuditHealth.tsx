/*
 * Shows a summary of the audit checks on runs, schedules and extensions, loaded on its own apart
 * from the page around it. The counts are turned into three groups of text lines, under a badge
 * for the overall status and above the state of the signing key.
 */
import type { HarnessAuditHealth } from "common/agent-runs";
import { api } from "@/core/api";
import { useLoad } from "@/core/async";
import { Badge, Button } from "@/core/ui";
import { AdminSection } from "../frames";

/**
 * Returns an array to be spread, so that a count of 0 adds no line at all, while 2 adds one ending
 * in "2".
 */
const ifAny = (label: string, count: number) => (count > 0 ? [`${label} ${count}`] : []);

/**
 * The texts double as React keys: the first of a group identifies its list, and each line its
 * item. They must therefore differ within a group, and the first ones between groups. With 20 of
 * 50 runs checked, the first line ends in "20/50".
 */
const figuresOf = (health: HarnessAuditHealth) => [
  [
    `任务抽检 ${health.checked_runs}/${health.total_runs}`,
    `任务失效 ${health.invalid_runs}`,
    ...ifAny("任务校验异常", health.verification_errors),
    `任务已签名事件 ${health.signed_events}`,
  ],
  [
    `周期计划抽检 ${health.checked_schedules}/${health.total_schedules}`,
    `周期计划失效 ${health.invalid_schedules}`,
    ...ifAny("周期校验异常", health.schedule_verification_errors),
    `周期已签名事件 ${health.signed_schedule_events}`,
  ],
  [
    `扩展授权抽检 ${health.checked_extensions}/${health.total_extensions}`,
    `扩展失效 ${health.invalid_extensions}`,
    ...ifAny("扩展校验异常", health.extension_verification_errors),
    `扩展已签名事件 ${health.signed_extension_events}`,
  ],
];

export function AuditHealth() {
  const { data: health, reload } = useLoad("audit", api.admin.getHarnessAuditHealth);
  // Renders nothing until there is data, so the rest of the page does not wait for it.
  if (!health) return null;
  // Any status other than "healthy" gets the danger badge.
  const isHealthy = health.status === "healthy";
  return (
    <AdminSection
      label="Harness 审计健康"
      title="Harness 审计健康"
      note="仅汇总校验结果，不展示用户任务内容、提示词或连接器数据。"
      action={<Button onClick={reload}>刷新审计</Button>}
    >
      <Badge tone={isHealthy ? "success" : "danger"} className="self-start">
        {isHealthy ? "审计链正常" : "发现需处理的审计链"}
      </Badge>
      <div className="grid gap-2 sm:grid-cols-3">
        {figuresOf(health).map((figures) => (
          <ul key={figures[0]} className="rounded-md bg-panel px-3 py-2 text-muted text-sm tabular-nums">
            {figures.map((figure) => (
              <li key={figure}>{figure}</li>
            ))}
          </ul>
        ))}
      </div>
      <p className="text-faint text-xs">
        {health.signing_key_available ? "服务端签名密钥已就绪" : "服务端签名密钥不可用"}
      </p>
    </AdminSection>
  );
}
