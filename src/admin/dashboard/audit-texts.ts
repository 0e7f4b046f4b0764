import type { AdminAuditEntry } from "common/admin";

/** The agent's actions come in words already. */
export const AUDIT_ACTION_LABELS: Record<string, string | undefined> = {
  user_updated: "更新用户资料或角色",
  user_deleted: "删除用户",
  email_processed: "AI 分类与摘要",
  email_process_failed: "AI 邮件处理失败",
  batch_processed: "批量处理邮件",
  reply_drafted: "生成邮件回复草稿",
  reply_sent: "人工确认发送邮件",
};

/** Who did it, to whom, and how a batch went. */
export function auditLine({ action, actor_display_name, actor_username, details }: AdminAuditEntry) {
  const { target_username, processed = 0, failed } = details ?? {};
  return [
    actor_display_name || actor_username || "已删除账号",
    target_username && `目标 ${target_username}`,
    action === "batch_processed" && `成功 ${processed}${failed ? ` / 失败 ${failed}` : ""}`,
  ]
    .filter(Boolean)
    .join(" · ");
}
