import type { KnowledgeCard, KnowledgeSourceRow, PreparationJob } from "common/knowledge";

export const ACTION_FAILED = "操作失败，请重试";

const CARD_STATUS_LIST_LABELS = {
  unassigned: "未选择知识库",
  preparing: "正在检查目标库",
  review: "待确认入库",
  applied: "已入库",
  dismissed: "已放弃",
  failed: "需要重试",
};

export const CARD_STATUS_DETAIL_LABELS = { ...CARD_STATUS_LIST_LABELS, unassigned: "待选择知识库" };

export const JOB_STATUS_LABELS = {
  queued: "等待处理",
  running: "正在处理",
  completed: "已完成",
  failed: "处理失败",
  cancelled: "已取消",
};

export const ENTRY_KIND_LABELS = { source: "资料", card: "卡片", job: "任务" };

export const PLAN_MODE_LABELS = { create: "新建知识页", update: "合并已有知识" };

export const jobTitle = ({ kind, id }: PreparationJob) =>
  `${kind === "extract" ? "提炼知识卡片" : "检查入库方案"} #${id}`;

export function sourceLine({ parse_status }: KnowledgeSourceRow, cardCount: number) {
  const state =
    parse_status === "ready" ? "正文可用 · 可直接整理" : parse_status === "pending" ? "正在解析" : "待补正文";
  return `${state} · ${cardCount} 条卡片`;
}

export function cardLine({ status, target_base_id }: KnowledgeCard, bases: { id: number; name: string }[]) {
  const label = CARD_STATUS_LIST_LABELS[status];
  if (target_base_id)
    return `${label} · ${bases.find(({ id }) => id === target_base_id)?.name ?? "所选知识库"}`;
  return status === "unassigned" ? label : `${label} · 未选择知识库`;
}
