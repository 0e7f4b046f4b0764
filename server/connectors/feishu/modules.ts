/*
 * Lists the Feishu modules that a user can open to us, and derives from that one list the type of
 * their ids and the text that names them.
 */
import type { FeishuModule } from "common/connectors";

/**
 * The order here decides the order of the labels: `labelsOf` given tasks and calendar answers
 * "日历、任务".
 */
export const FEISHU_MODULES = [
  {
    id: "group_messages",
    label: "群聊消息",
    description: "允许读取群聊消息；模拟服务不提供消息。",
    direction: "read_only",
  },
  {
    id: "p2p_messages",
    label: "单聊消息",
    description: "允许读取单聊消息；模拟服务不提供消息。",
    direction: "read_only",
  },
  { id: "documents", label: "云文档", description: "允许 AI 查找和阅读你的云文档。", direction: "read_only" },
  { id: "minutes", label: "会议纪要", description: "允许 AI 查找和阅读会议纪要。", direction: "read_only" },
  {
    id: "calendar",
    label: "日历",
    description: "同步日程；AI 可按要求创建日程。",
    direction: "two_way",
  },
  {
    id: "tasks",
    label: "任务",
    description: "同步任务，并推送你在待办中的修改。",
    direction: "two_way",
  },
] as const satisfies FeishuModule[];

/**
 * `as const` keeps the ids literal, so a row added above extends this union by itself.
 */
export type ModuleId = (typeof FEISHU_MODULES)[number]["id"];

/** In display order. */
export const labelsOf = (ids: readonly string[]) =>
  FEISHU_MODULES.filter(({ id }) => ids.includes(id))
    .map(({ label }) => label)
    .join("、");
