/*
 * Holds the fixed texts about the connectable services: their names and icons, and what each may
 * access, write, store and how it is revoked. ConnectorServiceKey ties the tables together, and
 * serviceAddress turns a key into the route of its panel.
 */
import { BookOpen, Clapperboard, type LucideIcon, Mail, MessageCircle, Send } from "lucide-react";

export type ConnectorServiceKey = "feishu" | "wechat_collector" | "douyin_favorites" | "reading" | "mail";

export interface ConnectorService {
  key: ConnectorServiceKey;
  label: string;
  description: string;
  icon: LucideIcon;
}

/**
 * As an array this is not checked for completeness: a new key compiles without an entry here,
 * while CONNECTOR_DATA_BOUNDARIES must cover each key.
 */
export const CONNECTOR_SERVICES: ConnectorService[] = [
  { key: "feishu", label: "飞书", description: "授权消息、日历、任务和云文档同步范围。", icon: Send },
  {
    key: "wechat_collector",
    label: "企业微信收集",
    description: "按转发对象分流到知识整理或待办收件箱。",
    icon: MessageCircle,
  },
  {
    key: "douyin_favorites",
    label: "抖音分享收集",
    description: "由豆包直接理解公开视频的画面和声音并整理知识笔记。",
    icon: Clapperboard,
  },
  {
    key: "reading",
    label: "微信读书",
    description: "连接书架、进度、划线、想法和章节笔记。",
    icon: BookOpen,
  },
  { key: "mail", label: "邮箱", description: "管理邮箱账号、收发服务和邮件 AI 规则。", icon: Mail },
];

/**
 * The const assertion keeps the first items as literal types, and DataBoundary is built from them.
 * A fifth pair would therefore make the compiler ask for that text in each service's boundary.
 */
export const BOUNDARY_TERMS = [
  ["access", "可访问内容"],
  ["direction", "写入边界"],
  ["storage", "凭据与配置"],
  ["revoke", "如何撤销"],
] as const;

type DataBoundary = Record<(typeof BOUNDARY_TERMS)[number][0], string>;

export const CONNECTOR_DATA_BOUNDARIES: Record<ConnectorServiceKey, DataBoundary> = {
  feishu: {
    access: "消息、日历、任务、文档与会议纪要；模块逐项启用",
    direction: "读写可配置",
    storage: "每个账号独立 CLI 配置目录",
    revoke: "关闭模块或重新授权",
  },
  wechat_collector: {
    access: "你主动转发给“Kelvadore小助手”或“Kelvadore待办助手”的文字、文章、小程序和聊天记录",
    direction: "按确认写入",
    storage: "微信客户身份与当前账号绑定；会话存档密钥仅保存在服务器",
    revoke: "解除微信绑定，已收集的知识和待办保留",
  },
  douyin_favorites: {
    access: "你主动粘贴的公开作品链接；豆包理解公开视频的画面和声音",
    direction: "按确认写入",
    storage: "保存公开作品资料与整理结果；不保存抖音账号、Cookie 或登录凭据",
    revoke: "停止收集；未投递资料可在知识整理中删除",
  },
  reading: {
    access: "书架、进度、划线、想法与章节信息",
    direction: "只读",
    storage: "授权码加密保存到当前账号",
    revoke: "断开连接，已同步内容保留",
  },
  mail: {
    access: "收件箱同步、分类摘要与回复草稿",
    direction: "按确认写入",
    storage: "邮箱密码加密保存到当前账号",
    revoke: "停用或删除邮箱账号",
  },
};

/**
 * For "mail" this gives /agent?section=connectors&service=mail. The keys hold only letters and
 * underscores, so they need no escaping.
 */
export const serviceAddress = (key: ConnectorServiceKey) => `/agent?section=connectors&service=${key}`;
