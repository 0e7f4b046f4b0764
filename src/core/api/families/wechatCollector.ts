/*
 * Reads the state of the WeChat collector, its article service and its recent items, and manages
 * the binding. Changing preferences and disconnecting answer with the same type as `status`.
 */
import type {
  WeChatArticleServiceStatus,
  WeChatBindingCode,
  WeChatCollectedItem,
  WeChatCollectorStatus,
} from "common/connectors";
import type { RequestOptions } from "../request";
import { FRESH, get, post, put, remove } from "./calls";

const BASE = "/integrations/wechat-collector";

export const wechatCollector = {
  // Asked with `FRESH`, as an answer from the cache could still show the state before a binding.
  status: () => get<WeChatCollectorStatus>(`${BASE}/status`, FRESH),
  articleServiceStatus: (options?: RequestOptions) =>
    get<WeChatArticleServiceStatus>(`${BASE}/article-service/status`, options),
  createBindingCode: () => post<WeChatBindingCode>(`${BASE}/binding-code`),
  updatePreferences: (preferences: object) => put<WeChatCollectorStatus>(`${BASE}/preferences`, preferences),
  disconnect: () => remove<WeChatCollectorStatus>(`${BASE}/binding`),
  recent: (options?: RequestOptions) => get<WeChatCollectedItem[]>(`${BASE}/recent`, options),
};
