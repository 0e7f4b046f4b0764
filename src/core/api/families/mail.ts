import type {
  Email,
  EmailRow,
  MailAccount,
  MailAccountTest,
  MailAggregateRule,
  MailAIConfig,
  MailDraftReply,
  MailRule,
} from "common/mail";
import { API_ORIGIN } from "../../host";
import { ApiError, authorizedFetch } from "../request";
import { get, type Id, members, pause, post, put, remove, underKey } from "./calls";

const IMAGE_ATTEMPTS = 3;
const IMAGE_FAILURES: Record<number, string> = {
  429: "图片请求过于频繁，请稍后重试",
  504: "图片加载超时",
};

/** How long the image proxy wants to be left alone; without its word, longer after each attempt. */
function retryDelay(response: Response, attempt: number): number {
  const wanted = Number(response.headers.get("Retry-After")) * 1000;
  return Number.isFinite(wanted) && wanted > 0 ? Math.min(wanted, 5000) : 400 * 2 ** attempt;
}

/** Longer than the server waits for its model to write a text. */
const WRITTEN_BY_MODEL_MS = 70_000;

export const mail = {
  getWebmailStatus: () => get("/mail/webmail/status"),
  launchWebmail: (accountId?: Id) =>
    post<{ url: string }>("/mail/webmail/launch", { account_id: accountId }, { timeoutMs: 30_000 }),

  getProviders: () => get("/mail/providers"),
  getAccounts: () => get<MailAccount[]>("/mail/accounts"),
  addAccount: (account: object) => post("/mail/accounts", account),
  deleteAccount: (id: Id) => remove(`/mail/accounts/${id}`),
  testAccount: (id: Id) => post<MailAccountTest>(`/mail/accounts/${id}/test`),
  syncMail: (accountId: Id, limit = 50) => post<{ synced: number }>(`/mail/sync/${accountId}`, { limit }),
  syncAll: () => post("/mail/sync-all"),

  getAggregateRules: () => get<MailAggregateRule[]>("/mail/aggregate-rules"),
  addAggregateRule: (rule: object) => post("/mail/aggregate-rules", rule),
  deleteAggregateRule: (id: Id) => remove(`/mail/aggregate-rules/${id}`),

  getEmails(filter: Record<string, string | number | boolean> = {}) {
    const keys = members(filter);
    return get<EmailRow[]>(keys ? `/mail/emails?${keys}` : "/mail/emails");
  },
  getEmail: (id: Id) => get<Email>(`/mail/emails/${id}`),
  /** Refused with 409 and the stored text as `current` where that is none of those that this replaces. */
  saveReplyDraft: (id: Id, content: string, replaces?: string[]) =>
    put<MailDraftReply>(`/mail/emails/${id}/reply-draft`, { content, replaces }),
  markRead: (id: Id, read: boolean) => put(`/mail/emails/${id}/read`, { read }),
  toggleStar: (id: Id, starred: boolean) => put(`/mail/emails/${id}/star`, { starred }),
  deleteEmail: (id: Id) => remove(`/mail/emails/${id}`),
  /** Under the same key the same mail goes out once; a changed one is refused with 409 when the first has gone. */
  sendEmail: (message: object, key?: string) => post("/mail/emails/send", message, underKey(key)),
  /** One blocked image of a mail, fetched by the server so that the sender learns nothing. */
  async loadRemoteImage(emailId: Id, token: string, signal?: AbortSignal): Promise<Blob> {
    for (let attempt = 0; ; attempt += 1) {
      const response = await authorizedFetch(`/mail/emails/${emailId}/remote-image`, {
        method: "POST",
        headers: { "Content-Type": "application/json" },
        body: JSON.stringify({ token }),
        signal,
      });
      if (response.ok) return response.blob();
      if (response.status !== 429 || attempt === IMAGE_ATTEMPTS - 1) {
        throw new ApiError(IMAGE_FAILURES[response.status] ?? "图片加载失败");
      }
      await pause(retryDelay(response, attempt), signal);
    }
  },

  classifyEmail: (id: Id) => post(`/mail/ai/classify/${id}`),
  processAll: () => post<{ processed: number }>("/mail/ai/process-all"),
  generateReply: (id: Id, tone: string) =>
    post<{ draft: string }>(`/mail/ai/reply/${id}`, { tone }, { timeoutMs: WRITTEN_BY_MODEL_MS }),
  translateEmail: (id: Id, targetLanguage = "auto", signal?: AbortSignal) =>
    post<{ translation: string }>(
      `/mail/ai/translate/${id}`,
      { target_language: targetLanguage },
      { timeoutMs: WRITTEN_BY_MODEL_MS, signal },
    ),
  aiActivity: (limit = 20) => get(`/mail/ai/activity?limit=${limit}`),
  getAIConfig: () => get<MailAIConfig>("/mail/ai/config"),
  saveAIConfig: (config: object) => put("/mail/ai/config", config),
  testAI: (config: object) => post("/mail/ai/test", config),

  getRules: () => get<MailRule[]>("/mail/rules"),
  addRule: (rule: object, key?: string) => post<MailRule>("/mail/rules", rule, underKey(key)),
  updateRule: (id: Id, patch: object) => put<MailRule>(`/mail/rules/${id}`, patch),
  deleteRule: (id: Id) => remove(`/mail/rules/${id}`),

  /** An event source cannot send the bearer token, so a ticket stands in for it. */
  async createEventSource(): Promise<EventSource> {
    const { ticket } = await post<{ ticket: string }>("/mail/events-ticket");
    return new EventSource(`${API_ORIGIN}/api/mail/events?ticket=${encodeURIComponent(ticket)}`);
  },
};
