/**
 * Records of the agent workspace as they travel between client and server. Unlike the other families they have
 * camelCase keys and texts for ids. Instants come from `toISOString`, so that they can be compared as texts.
 */

type AgentRunStatus =
  "queued" | "running" | "waiting_for_confirmation" | "completed" | "failed" | "cancelled";

const TERMINAL_RUN_STATUSES: readonly AgentRunStatus[] = ["completed", "failed", "cancelled"];

/** Its events are still coming by themselves. */
export const isRunActive = (status: AgentRunStatus) => status === "queued" || status === "running";

/** Active, or waiting for the user. */
export const isRunBusy = (status: AgentRunStatus) => !TERMINAL_RUN_STATUSES.includes(status);

export interface AgentContext {
  metadata?: {
    skillId?: string | null;
    connectorIds?: string[];
    /** The run only answered questions and changed no data. */
    readOnly?: boolean;
  };
  project?: { name: string };
}

export interface AgentThread {
  id: string;
  title: string;
  /** None for a personal conversation. */
  projectId?: string | null;
  createdAt: string;
  updatedAt: string;
  /** Oldest first. */
  runs: AgentRun[];
  /** Some of its runs, or all, are still to be read. None of those is busy. */
  isBrief?: boolean;
  /** Of a brief one, the id of its first message: whoever has lost the answer to that knows by it that it arrived. */
  begunBy?: string;
  context?: AgentContext;
}

export interface AgentRun {
  id: string;
  threadId: string;
  status: AgentRunStatus;
  /** The `sequence` of the last event that this copy holds. */
  eventCursor?: number;
  completedAt?: string;
  /** The run of which this one is a new answer version. */
  retryOf?: string;
  context?: AgentContext;
  items: AgentRunItem[];
}

type AgentStepStatus = "running" | "failed" | "completed" | "cancelled";

export interface AgentRunResult {
  summary: string;
  status: "success" | "failure";
  /** The sources of the answer. */
  resources?: AgentProjectResource[];
  /** The answer reached the model's limit and ends in the middle. */
  isCut?: boolean;
  ui?: { renderer: string };
}

export interface AgentPlanStep {
  number: number;
  title: string;
  status: "pending" | "in_progress" | "completed" | "blocked";
  evidence?: string;
}

interface AgentActionActivity {
  kind: "read" | "write" | "navigate";
  target: string;
  approval: "automatic" | "manual" | "none";
  input?: string;
  output?: string;
}

export interface AgentArtifact {
  title: string;
  type: string;
  renderer?: string;
}

export type AgentDecision = "confirmed" | "cancelled";

export interface AgentConfirmation {
  type: "confirmation";
  id: string;
  confirmationId: string;
  title: string;
  description?: string;
  risk: "write" | "destructive" | "external";
  /** Why it is asked where nothing should need it. */
  reason?: string;
  /** None while it waits. */
  decision?: AgentDecision;
  status?: AgentStepStatus;
}

/** One call of a tool. */
export interface AgentAction {
  type: "action";
  id: string;
  label: string;
  detail?: string;
  status: AgentStepStatus;
  capability?: string;
  /** Of the arguments: a call with equal ones has the same. */
  mark?: string;
  result?: { data?: unknown };
  activity?: AgentActionActivity;
}

export type AgentRunItem =
  /** A client that sent it under a key finds it again by that: it is the id. */
  | { type: "user_request"; id: string; content: string; createdAt?: string }
  | { type: "agent_message"; id: string; content: string; createdAt?: string }
  | { type: "result"; id: string; result: AgentRunResult; createdAt?: string }
  | { type: "plan"; id: string; steps: AgentPlanStep[] }
  | { type: "progress"; id: string; label: string; detail?: string; status: AgentStepStatus }
  | { type: "artifact"; id: string; artifact: AgentArtifact }
  | { type: "error"; id: string; message: string }
  | AgentAction
  | AgentConfirmation;

export type AgentRunChange =
  | { type: "run.started" }
  | { type: "run.completed" | "run.failed" | "run.cancelled"; completedAt: string }
  | { type: "item.updated"; itemId: string; patch: Partial<AgentRunItem> }
  | { type: "item.started" | "item.completed" | "confirmation.requested"; item: AgentRunItem };

export type AgentRunEvent = AgentRunChange & {
  /** Rises within a run, not always by one. */
  sequence: number;
  threadId: string;
  runId: string;
  createdAt: string;
};

function changed(run: AgentRun, event: AgentRunEvent): Partial<AgentRun> {
  switch (event.type) {
    case "run.started":
      return { status: "running" };
    case "run.completed":
      return { status: "completed", completedAt: event.completedAt };
    case "run.failed":
      return { status: "failed", completedAt: event.completedAt };
    case "run.cancelled":
      return { status: "cancelled", completedAt: event.completedAt };
    case "item.updated":
      return {
        items: run.items.map((item) =>
          item.id === event.itemId ? ({ ...item, ...event.patch } as AgentRunItem) : item,
        ),
      };
    default: {
      const { item } = event;
      // A newer server may send kinds of events that carry none.
      if (!item) return {};
      const place = run.items.findIndex(({ id }) => id === item.id);
      const items = place < 0 ? [...run.items, item] : run.items.with(place, item);
      return event.type === "confirmation.requested"
        ? { items, status: "waiting_for_confirmation" }
        : { items };
    }
  }
}

/** Server and client fold events into a run by this one rule. An event that the run holds already changes nothing. */
export const runAfter = (run: AgentRun, event: AgentRunEvent): AgentRun =>
  event.sequence > (run.eventCursor ?? 0)
    ? { ...run, ...changed(run, event), eventCursor: event.sequence }
    : run;

/** After one of these nothing follows until the user acts. */
export const endsStream = ({ type }: AgentRunEvent) =>
  ["confirmation.requested", "run.completed", "run.failed", "run.cancelled"].includes(type);

export const AGENT_RESOURCE_TYPES = [
  "cloud_note",
  "cloud_notebook",
  "knowledge_base",
  "knowledge_page",
  "note",
  "todo_list",
  "todo",
  "calendar_event",
  "reading_book",
  "habit",
] as const;

export type AgentResourceType = (typeof AGENT_RESOURCE_TYPES)[number];

/** A piece of the user's own content, linked to a project or cited as a source. */
export interface AgentProjectResource {
  type: AgentResourceType;
  id: string;
  label: string;
  /** The caption under the label. */
  kind: string;
  url: string;
  /** False once the record is deleted or out of reach. */
  available: boolean;
  /** In search results only. */
  excerpt?: string;
}

export interface AgentResourceSearchResult {
  items: AgentProjectResource[];
  hasMore: boolean;
}

export const RESOURCE_PAGE_SIZE = 50;
export const PROJECT_LIMITS = { name: 100, description: 1000, instructions: 8000 };

export interface AgentProject {
  id: string;
  revision: number;
  name: string;
  description: string;
  instructions: string;
  threadCount: number;
  resourceCount: number;
  /** Left out of the list of all projects. */
  resources?: AgentProjectResource[];
}

export interface AgentSkill {
  id: string;
  name: string;
  version: string;
  requiredCapabilities: string[];
  requiredContentScopes: string[];
}

export interface AgentConnector {
  id: string;
  name: string;
  enabled: boolean;
  /** "ready", or why not. */
  readiness: string;
  message: string;
}

export interface AgentExtensionCatalog {
  skills: AgentSkill[];
  connectors: AgentConnector[];
}

export interface AgentRuntimeStatus {
  ready: boolean;
  readOnly: boolean;
  model: string;
  /** No model is set up, and the script answers in its place. */
  scripted?: boolean;
  /** "credential_unavailable" when the key must be saved again. */
  reason?: string;
  /** Only for those who may set the model. */
  settingsPath?: string;
  webSearch: { configured: boolean };
}

export interface AgentThinkingSettings {
  enabled: boolean;
  effort: "low" | "medium" | "high";
}

export type AgentApprovalMode = "ask" | "auto_safe" | "full_access";

export interface AgentTask {
  input: string;
  thinking: AgentThinkingSettings;
  approvalMode: AgentApprovalMode;
  context: AgentContext;
}
