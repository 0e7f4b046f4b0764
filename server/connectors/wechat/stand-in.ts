/*
 * Plays the WeChat channel without any outside service: it describes the account, masks senders
 * and reports on articles, with the desk as the place of contact. The only thing that varies its
 * article status is a simulated outage.
 */
import { standInName } from "common/stand-ins";
import type { Backend } from "../../core/backend";
import { createOutages, standInFields } from "../../outside";
import type { WeChatChannel } from "./channel";

/**
 * Outages, desk fields and the desk row all go by this one name.
 */
export const SERVICE = "wechat_collector";

/** Each user plays one person at the desk. */
export const senderAtDesk = (user: number) => `demo-${user}`;

export const createWeChatStandIn = (backend: Backend): WeChatChannel => ({
  describe(user) {
    const standIn = standInFields(backend, user, SERVICE);
    const contact_url = standIn.desk_url;
    return {
      ...standIn,
      configured: true,
      channel: "wecom_archive",
      account_name: standInName("Kelvadore小助手"),
      contact_url,
      callback_path: "",
      todo_assistant: { configured: true, account_name: standInName("Kelvadore待办助手"), contact_url },
      safe_mode: true,
    };
  },
  hintOf: (sender) => standInName(`${sender.slice(0, 2)}****${sender.slice(-1)}`),
  articleService: (user) => ({
    available: false,
    error: createOutages(backend).isDown(user, SERVICE)
      ? "企业微信暂时无法访问，转发的内容现在收不到。"
      : "模拟服务不读取公众号正文：转发的文章只保留文字和链接。",
  }),
});
