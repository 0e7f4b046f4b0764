/*
 * Lets a user play the WeChat side at the desk: the forms send a text to either assistant, and it
 * takes the same way through the collector's `receive` as a channel's message. What the desk shows
 * depends on whether the user's own sender is bound.
 */
import { createOutages, DESK_SECTIONS, type DeskSection } from "../../outside";
import { createBindings } from "./bindings";
import type { WeChatMessage } from "./channel";
import { createCollector } from "./collector";
import { SERVICE, senderAtDesk } from "./stand-in";

const sendTo =
  (assistant: WeChatMessage["assistant"]): DeskSection["actions"][string] =>
  (backend, user, { text = "" }) => {
    // During an outage the text is withheld, so that the collector records a failed item and
    // refuses, as with a message that could not be fetched.
    const isDown = createOutages(backend).isDown(user, SERVICE);
    return createCollector(backend).receive({
      sender: senderAtDesk(user),
      assistant,
      text: isDown ? undefined : text,
    });
  };

export const WECHAT_DESK = DESK_SECTIONS.row({
  service: SERVICE,
  label: "微信",
  blocks(backend, user) {
    const isBound = createBindings(backend).ownerOf(senderAtDesk(user)) !== undefined;
    const message = {
      title: "给助手发消息",
      lines: [
        isBound
          ? "已绑定。发给知识助手的内容进入知识整理，发给待办助手的内容成为待办。"
          : "尚未绑定。请在连接器页面生成绑定口令，把整行发给任意一个助手。",
      ],
      forms: [
        {
          fields: [{ name: "text", label: "消息内容", type: "textarea" as const }],
          buttons: [
            { action: "send_knowledge", label: "发给知识助手", isPrimary: true },
            { action: "send_todo", label: "发给待办助手" },
          ],
        },
      ],
    };
    const expiry = {
      title: "绑定口令",
      lines: ["口令 15 分钟内有效，只能使用一次。"],
      forms: [{ buttons: [{ action: "expire", label: "让口令过期" }] }],
    };
    // A bound user has no codes left to expire, as binding drops them and new ones are refused.
    return isBound ? [message] : [message, expiry];
  },
  actions: {
    send_knowledge: sendTo("knowledge"),
    send_todo: sendTo("todo"),
    // Removes the codes instead of ageing them. `bind` gives the same refusal for a missing code
    // as for an expired one.
    expire(backend, user) {
      createBindings(backend).dropCodes(user);
      return "此前生成的口令都已失效。";
    },
  },
});
