/*
 * Covers projects, threads, runs and confirmations under `/agent-workspace`. Paths are built by
 * `at`, and nearly all reads pass through `read`, which asks for uncached answers. Calls that
 * create a project or thread or submit a task also carry a key chosen by the caller. Run events
 * take another route: the raw response goes to a stream reader, and events are yielded as they
 * come.
 */
import type * as Agent from "common/agent";
import { readServerSentEvents } from "../events";
import { authorizedFetch } from "../request";
import { type Change, get, members, post, put, remove, underKey } from "./calls";

/**
 * Encodes each part by itself, so `at("projects", "a/b")` gives `/agent-workspace/projects/a%2Fb`.
 * A query string must be added after the call, since a "?" inside a part would turn into "%3F".
 */
const at = (...parts: string[]) => `/agent-workspace/${parts.map(encodeURIComponent).join("/")}`;
/**
 * In fetch terms "no-store" bypasses the HTTP cache, so a read after a change is not answered from
 * an older copy.
 */
const read = <Answer>(path: string) => get<Answer>(path, { cache: "no-store" });

type ProjectFields = Pick<Agent.AgentProject, "name" | "description" | "instructions">;

export const agentWorkspaceApi = {
  listProjects: () => read<Agent.AgentProject[]>(at("projects")),
  getProject: (id: string) => read<Agent.AgentProject>(at("projects", id)),
  // The key comes from the caller, who thereby decides whether a repeated attempt goes out under
  // the same key or a new one.
  createProject: (fields: ProjectFields, key: string) =>
    post<Agent.AgentProject>(at("projects"), fields, underKey(key)),
  changeProject: (id: string, changes: Change<ProjectFields>) =>
    put<Agent.AgentProject>(at("projects", id), changes),
  availableResources: (type: Agent.AgentResourceType, q = "", offset = 0) =>
    read<Agent.AgentResourceSearchResult>(`${at("project-resources")}?${members({ type, q, offset })}`),
  attachResource: (id: string, resource: Agent.AgentProjectResource) =>
    post<Agent.AgentProject>(at("projects", id, "resources"), resource),
  // Type and id become path segments here, whereas attaching sends the whole resource as the body.
  detachResource: (id: string, resource: Agent.AgentProjectResource) =>
    remove<Agent.AgentProject>(at("projects", id, "resources", resource.type, resource.id)),
  // A null `projectId` is sent as a value of its own; it is not the same as leaving the member
  // out.
  moveThread: (id: string, projectId: string | null) =>
    put<Agent.AgentThread>(at("threads", id, "project"), { projectId }),
  /** The latest whole, and those at work; the others `isBrief`, without runs. */
  listThreads: () => read<Agent.AgentThread[]>(`${at("threads")}?brief=true`),
  getStatus: () => read<Agent.AgentRuntimeStatus>(at("status")),
  listExtensions: () => read<Agent.AgentExtensionCatalog>(at("extensions")),
  getThread: (id: string) => read<Agent.AgentThread>(at("threads", id)),
  createThread: (body: { context: Agent.AgentContext; projectId: string | null }, key: string) =>
    post<Agent.AgentThread>(at("threads"), body, underKey(key)),
  submitTask: (id: string, task: Agent.AgentTask, key: string) =>
    post<Agent.AgentThread>(at("threads", id, "runs"), task, underKey(key)),
  /** Where a run belongs, also one that a task has started. */
  findRun: (id: string) => get<{ thread_id: string }>(`/harness/runs/${encodeURIComponent(id)}`),
  cancelRun: (id: string) => post<Agent.AgentRun>(at("runs", id, "cancel")),
  retryRun: (id: string) => post<Agent.AgentThread>(at("runs", id, "retry")),
  resolveConfirmation: (id: string, decision: Agent.AgentDecision) =>
    post<Agent.AgentThread>(at("confirmations", id), { decision }),
  /** Without `follow` it ends after the events that there are by now. */
  async *streamEvents(id: string, after: number, signal: AbortSignal, follow: boolean) {
    // A negative position is raised to 0, so -1 without `follow` gives `after=0&follow=false`.
    // With `follow` the second parameter is left out.
    const query = `after=${Math.max(0, after)}${follow ? "" : "&follow=false"}`;
    // Aborting the signal also ends a stream that is already open, because fetch ties the response
    // body to it.
    const response = await authorizedFetch(`${at("runs", id, "events")}?${query}`, { signal });
    yield* readServerSentEvents<Agent.AgentRunEvent>(response, "无法连接 Agent 事件流");
  },
};
