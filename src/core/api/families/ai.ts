/*
 * Joins five groups of calls into the single `ai` object: conversations, work system, harness
 * runs, harness service and personal agent tasks. Most entries only build a path and body and
 * return the helper's promise. Three behave differently: `sendMessage` and
 * `streamHarnessRunEvents` are async generators that yield events while the response is still
 * arriving, and `rewrite` may ask twice. No state is shared between the groups; they have only the
 * path builders and the small status filter in common.
 */
import type { AgentSkill } from "common/agent";
import type {
  AiFollowup,
  HarnessApproval,
  HarnessConnectorReadiness,
  HarnessExtension,
  HarnessRun,
} from "common/agent-runs";
import { readChatEvents, readServerSentEvents } from "../events";
import { expectOk } from "../files";
import { ApiError, authorizedFetch } from "../request";
import { encodedQuery, FRESH, get, type Id, patch, pause, post, put, query, remove } from "./calls";

const encoded = encodeURIComponent;
const schedulePath = (id: string) => `/harness/recurring-schedules/${encoded(id)}`;
const agentTaskPath = (id: string) => `/personal-agent-tasks/${encoded(id)}`;
/**
 * Builds on the task path, as the step path builds on this one, so each id is encoded exactly
 * once. Encoding a finished path again would turn "%2F" into "%252F". For "t1", "p1" and "s1" the
 * step path is `/personal-agent-tasks/t1/plans/p1/steps/s1`.
 */
const planPath = (id: string, planId: string) => `${agentTaskPath(id)}/plans/${encoded(planId)}`;
const planStepPath = (id: string, planId: string, stepId: string) =>
  `${planPath(id, planId)}/steps/${encoded(stepId)}`;
/**
 * Callers may pass "all" as a filter choice, but it is not a status to send on: "all" becomes
 * undefined, while "done" stays "done".
 */
const unlessAll = (status?: string) => (status === "all" ? undefined : status);

const conversations = {
  // All three members are optional, so a caller has to cope with any of them being absent.
  getConfig: () =>
    get<{ service_available?: boolean; enabled?: boolean; has_api_key?: boolean }>("/ai/config"),
  saveConfig: (config: object) => put("/ai/config", config),
  test: (config: object) => post("/ai/test", config),
  extractTodos: (text: string) => post("/ai/extract-todos", { text }),
  organizeTodos: (todos: object[]) => post("/ai/organize-todos", { todos }),
  listConversations: () => get("/ai/conversations"),
  createConversation: (title?: string, expertId?: string) =>
    post("/ai/conversations", { title, expert_id: expertId }),
  listExperts: () => get("/ai/experts"),
  // Both undefined and an empty string become null. JSON drops undefined members but keeps null,
  // so the body still names `expert_id` when no expert is chosen.
  setConversationExpert: (id: Id, expertId?: string | null) =>
    put(`/ai/conversations/${id}/expert`, { expert_id: expertId || null }),
  getMessages: (id: Id) => get(`/ai/conversations/${id}/messages`),
  deleteConversation: (id: Id) => remove(`/ai/conversations/${id}`),
  renameConversation: (id: Id, title: string) => put(`/ai/conversations/${id}`, { title }),
  listMemories: () => get("/ai/memories"),
  deleteMemory: (id: Id) => remove(`/ai/memories/${id}`),
  listActivity: (limit = 20) => get(`/ai/activity?limit=${limit}`),
  listFollowups: () => get<AiFollowup[]>("/ai/followups"),
  completeFollowup: (id: Id) => put(`/ai/followups/${id}/complete`),
  // A POST although it answers with a list, so don't treat it as a repeatable read like
  // `listFollowups`.
  claimDueFollowups: () => post<AiFollowup[]>("/ai/followups/due/claim"),
  listMissions: (status = "active") => get(`/ai/missions?status=${status}`),
  getMission: (id: Id) => get(`/ai/missions/${id}`),
  updateMissionStep: (id: Id, stepId: Id, change: object) =>
    put(`/ai/missions/${id}/steps/${stepId}`, change),
  completeMission: (id: Id, outcome?: string) => post(`/ai/missions/${id}/complete`, { outcome }),
  cancelMission: (id: Id) => post(`/ai/missions/${id}/cancel`),

  /** The events of one streamed answer. */
  async *sendMessage(
    message: string,
    conversationId?: Id | null,
    attachments: object[] = [],
    context?: object,
    signal?: AbortSignal,
  ): AsyncGenerator {
    // A generator's body starts with the first `next()`, so nothing is sent until the caller
    // begins to iterate. The raw response is needed for streaming, which is why method, header and
    // JSON body are set by hand here. An undefined conversation id drops out of the JSON, whereas
    // null is sent.
    const response = await authorizedFetch("/ai/chat", {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ message, context, attachments, conversation_id: conversationId, stream: true }),
      signal,
    });
    // Has to come before the body is read as events; otherwise an error answer would be parsed as
    // if it were chat.
    await expectOk(response, "对话失败");
    // A fetch response may have a null body. The check turns that into an `ApiError` and lets the
    // compiler treat the body as present below.
    if (!response.body) throw new ApiError("无法读取响应");
    try {
      yield* readChatEvents(response.body);
    } finally {
      // Runs when the stream ends, when it fails and when the caller leaves the loop early, but
      // cancels only after an abort. `cancel` itself can reject, for instance on a stream that has
      // already failed; swallowing that keeps it from replacing the error on its way to the
      // caller.
      if (signal?.aborted) await response.body.cancel().catch(() => {});
    }
  },
  approve: (requestId: Id, approved: boolean) => post("/ai/approve", { request_id: requestId, approved }),
  /** A gateway that gave up gets one more chance, for rewriting takes long. */
  async rewrite(text: string, instruction: string) {
    // Kept as a function so that both attempts send the same text and instruction. Each attempt
    // gets its own 90 seconds, so a caller may wait about three minutes in the worst case.
    const ask = () => post<{ text: string }>("/ai/rewrite", { text, instruction }, { timeoutMs: 90_000 });
    try {
      // The `await` matters: returning the bare promise would leave the `try` before a rejection
      // arrives, and the `catch` would not see it.
      return await ask();
    } catch (error) {
      // Only an `ApiError` with status 502 falls through to the second attempt. A 400, a 504 or
      // any other kind of error is rethrown at once.
      if (!(error instanceof ApiError && error.status === 502)) throw error;
    }
    await pause(1000);
    // Outside the `try`, so a second failure goes straight to the caller, even if it is another
    // 502.
    return ask();
  },
};

const workSystem = {
  getWorkProfile: () => get("/ai/work-system/profile"),
  updateWorkProfile: (profile: object) => put("/ai/work-system/profile", profile),
  listInsights: () => get("/ai/work-system/insights"),
  scanInsights: () => post("/ai/work-system/insights/scan"),
  actOnInsight: (id: Id, action: string) => post(`/ai/work-system/insights/${id}/action`, { action }),
  getDailyPlan: (date?: string) => get(`/ai/work-system/plan${encodedQuery("date", date)}`),
  listBackgroundRuns: () => get("/ai/work-system/runs"),
};

const harnessRuns = {
  listHarnessRuns: (todoId?: Id) =>
    get<HarnessRun[]>(`/harness/runs${query({ target_todo_id: todoId })}`, FRESH),
  // The filter defaults to an empty object, so the call works without arguments. A status of "all"
  // is taken out before the query is built.
  listHarnessRunActivity: (filter: { status?: string; from?: string; to?: string; limit?: number } = {}) =>
    get(
      `/harness/runs/activity${query({
        status: unlessAll(filter.status),
        from: filter.from,
        to: filter.to,
        limit: filter.limit,
      })}`,
    ),
  createHarnessRun: (run: object) => post<HarnessRun>("/harness/runs", run),
  createHarnessPlanReviewChain: (chain: object) => post("/harness/review-chains", chain),
  prepareHarnessReviewedExecutionDraft: (runId: string) =>
    post(`/harness/runs/${encoded(runId)}/review-execution-draft`),
  getHarnessRun: (runId: string) => get<HarnessRun>(`/harness/runs/${runId}`),
  getHarnessRunFeedback: (runId: string) => get(`/harness/runs/${encoded(runId)}/feedback`),
  saveHarnessRunFeedback: (runId: string, rating: string | number) =>
    put(`/harness/runs/${encoded(runId)}/feedback`, { rating }),
  /** Continues after the given sequence number, so that a dropped stream can be taken up again. */
  async *streamHarnessRunEvents(runId: string, after = 0, signal?: AbortSignal): AsyncGenerator {
    // To resume, pass the number of the last event handled: after event 41, `after=41` continues
    // with the ones behind it. Negative values are raised to 0.
    const path = `/harness/runs/${encoded(runId)}/events?after=${Math.max(0, after)}`;
    // The response is handed over unchecked together with the message for a failed connection,
    // unlike in `sendMessage`, where the check comes first.
    yield* readServerSentEvents(await authorizedFetch(path, { signal }), "Harness 事件流连接失败");
  },
  getHarnessAudit: (runId: string) => get(`/harness/runs/${runId}/audit`),
  listHarnessCapabilities: (runId: string) => get(`/harness/runs/${runId}/capabilities`),
  revokeHarnessCapability: (runId: string, capability: string) =>
    remove(`/harness/runs/${runId}/capabilities/${encoded(capability)}`),
  cancelHarnessRun: (runId: string) => post(`/harness/runs/${runId}/cancel`),
  prepareHarnessRetry: (runId: string) => post(`/harness/runs/${runId}/reprepare`),
  prepareHarnessTaskListContinuation: (runId: string) =>
    post(`/harness/runs/${runId}/task-list-continuation`),
  listHarnessApprovals: (status = "pending") =>
    get<HarnessApproval[]>(`/harness/approvals?status=${encoded(status)}`),
  resolveHarnessApproval: (id: Id, decision: "approved" | "rejected") =>
    post(`/harness/approvals/${id}`, { decision }),
};

const harnessService = {
  getHarnessStatus: () => get("/harness/status"),
  listHarnessRecurringSchedules: () => get("/harness/recurring-schedules"),
  // Keeps the limit between 1 and 100: 0 becomes 1, 500 becomes 100, and the default of 30 passes
  // unchanged.
  listHarnessRecurringScheduleEvents: (id: string, limit = 30) =>
    get(`${schedulePath(id)}/events?limit=${Math.min(100, Math.max(1, limit))}`),
  verifyHarnessRecurringScheduleAudit: (id: string) => get(`${schedulePath(id)}/audit`),
  createHarnessRecurringSchedule: (schedule: object) => post("/harness/recurring-schedules", schedule),
  updateHarnessRecurringSchedule: (id: string, change: object) => put(schedulePath(id), change),
  pauseHarnessRecurringSchedule: (id: string) => post(`${schedulePath(id)}/pause`),
  resumeHarnessRecurringSchedule: (id: string) => post(`${schedulePath(id)}/resume`),
  // Sends a DELETE to the schedule's own path, whereas pausing and resuming post to paths below
  // it.
  stopHarnessRecurringSchedule: (id: string) => remove(schedulePath(id)),
  listHarnessNotifications: (unreadOnly = false) =>
    get(`/harness/notifications${query({ unread: unreadOnly })}`),
  markHarnessNotificationRead: (id: Id) => put(`/harness/notifications/${id}/read`),
  markAllHarnessNotificationsRead: () => put("/harness/notifications/read-all"),

  listHarnessExtensions: () => get<HarnessExtension[]>("/harness/extensions"),
  getHarnessConnectorReadiness: () => get<HarnessConnectorReadiness[]>("/harness/extensions/readiness"),
  listHarnessExtensionEvents: () => get("/harness/extensions/events?limit=5"),
  verifyHarnessExtensionAudit: (id: string) =>
    get<{ valid: boolean }>(`/harness/extensions/${encoded(id)}/audit`),
  listHarnessExtensionActivity: () => get("/harness/extensions/activity?limit=3"),
  // The type asks for both members, so a caller that only flips `enabled` must pass the scopes
  // along as well.
  updateHarnessExtension: (id: string, change: { enabled: boolean; scopes: string[] }) =>
    put(`/harness/extensions/${id}`, change),
  listOfficialHarnessSkills: () => get<AgentSkill[]>("/harness/official-skills"),
};

const personalAgentTasks = {
  // The default for the whole argument lets callers omit it; without it, destructuring undefined
  // would throw.
  listPersonalAgentTasks: ({ status, limit }: { status?: string; limit?: number } = {}) =>
    get(`/personal-agent-tasks${query({ status: unlessAll(status), limit })}`),
  getPersonalAgentTaskFocus: () => get("/personal-agent-tasks/focus/today"),
  getPersonalAgentTask: (id: string) => get(agentTaskPath(id)),
  createPersonalAgentTask: (task: object) => post("/personal-agent-tasks", task),
  updatePersonalAgentTask: (id: string, change: object) => patch(agentTaskPath(id), change),
  clarifyPersonalAgentTask: (id: string, data: object) => post(`${agentTaskPath(id)}/clarify`, data),
  reviewPersonalAgentTaskAcceptance: (id: string, review: object) =>
    post(`${agentTaskPath(id)}/acceptance-reviews`, review),
  completePersonalAgentTaskDelivery: (id: string, delivery: object) =>
    post(`${agentTaskPath(id)}/deliver`, delivery),
  createPersonalAgentTaskFollowUp: (id: string, followUp: object) =>
    post(`${agentTaskPath(id)}/follow-ups`, followUp),
  createPersonalAgentTaskPlan: (id: string, plan: object) => post(`${agentTaskPath(id)}/plans`, plan),
  approvePersonalAgentTaskPlan: (id: string, planId: string) => post(`${planPath(id, planId)}/approve`),
  updatePersonalAgentTaskPlanStep: (id: string, planId: string, stepId: string, change: object) =>
    patch(planStepPath(id, planId, stepId), change),
  // Posts to a path below the step, separate from the plain PATCH that changes the step itself.
  confirmPersonalAgentTaskPlanStepFromRun: (id: string, planId: string, stepId: string, data: object) =>
    post(`${planStepPath(id, planId, stepId)}/confirm-run`, data),
  createPersonalAgentTaskMemory: (id: string, memory: object) =>
    post(`${agentTaskPath(id)}/memories`, memory),
};

/**
 * Spreading copies the members in this order, and a later group silently replaces an earlier
 * member of the same name, so names must stay unique across all five. No method uses `this`, so
 * they work the same once copied or passed on alone.
 */
export const ai = {
  ...conversations,
  ...workSystem,
  ...harnessRuns,
  ...harnessService,
  ...personalAgentTasks,
};
