/*
 * Holds the Chinese texts in the same nesting as the English ones, so that one dotted key finds
 * its entry in either. translate reads this bundle when the locale is "zh_CN", which is also the
 * locale when none is stored.
 */
import { MESSAGE_FORMAT, type Translation } from "../bundle";
import type { english } from "../en";
import { common } from "./common";
import { pages } from "./pages";

/**
 * The type makes every entry optional, so a gap still compiles: navigation.settings has no "ai"
 * here, and translate falls back to the English "AI".
 */
export const chinese: Translation<typeof english> = {
  $schema: MESSAGE_FORMAT,
  common,
  navigation: {
    sidebar: {
      inbox: "收件箱",
      unifiedInbox: "统一收件箱",
      drafts: "草稿",
      sent: "已发送",
      spam: "垃圾邮件",
      archive: "存档",
      bin: "回收站",
      livesupport: "在线支持",
      feedback: "反馈",
      settings: "设置",
      voice: "语音助手",
      snoozed: "已延后",
    },
    settings: {
      general: "常规",
      connections: "连接",
      security: "安全",
      appearance: "外观",
      signatures: "签名",
      shortcuts: "快捷键",
      labels: "标签",
      categories: "类别",
      dangerZone: "危险区域",
      deleteAccount: "删除账户",
      privacy: "隐私",
    },
  },
  pages,
  errorMessages: {
    required_scopes_missing: "我们缺少为您提供完整体验所需的权限。请重新登录并允许请求的访问权限。",
    early_access_required: "需要提前访问权限才能登录",
    unauthorized: "Ferrow 无法从第三方提供商加载您的数据。请重试。",
  },
};
