import type { WeChatBindingCode, WeChatCollectedItem, WeChatCollectorStatus } from "../records";
import type { RequestOptions } from "../request";
import { get, post, put, remove } from "./calls";

const BASE = "/integrations/wechat-collector";

export const wechatCollector = {
  status: () => get<WeChatCollectorStatus>(`${BASE}/status`, { cache: "no-store" }),
  articleServiceStatus: (options?: RequestOptions) =>
    get<{ available: boolean; error?: string }>(`${BASE}/article-service/status`, options),
  createBindingCode: () => post<WeChatBindingCode>(`${BASE}/binding-code`),
  updatePreferences: (preferences: object) => put<WeChatCollectorStatus>(`${BASE}/preferences`, preferences),
  disconnect: () => remove<WeChatCollectorStatus>(`${BASE}/binding`),
  recent: (options?: RequestOptions) => get<WeChatCollectedItem[]>(`${BASE}/recent`, options),
};
