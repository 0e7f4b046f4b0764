import type { WeChatArticleServiceStatus, WeChatCollectorStatus } from "common/connectors";

/** What a channel hands to the collector's `receive`. */
export interface WeChatMessage {
  /** The channel's id of the person who sent it. */
  sender: string;
  assistant: "knowledge" | "todo";
  /** Absent when the channel announced a message and could not deliver it. */
  text?: string;
}

/** The assistants through which a person's WeChat reaches us. */
export interface WeChatChannel {
  describe(user: number): Omit<WeChatCollectorStatus, "binding" | "preferences">;
  /** How a sender is shown, without giving them away. */
  hintOf(sender: string): string;
  articleService(user: number): WeChatArticleServiceStatus;
}
