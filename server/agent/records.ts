import type { AgentContext, AgentResourceType, AgentRun, AgentRunChange, AgentTask } from "common/agent";
import type { Fields } from "../agent-tools";
import type { Bulky } from "../core/bulky";
import type { Stored } from "../core/data";
import { defineBulkyKind, defineKind } from "../core/kinds";
import type { ModelMessage } from "../models";

export interface PinnedSkill {
  id: string;
  version: string;
  hash: string;
}

/** The label is the one that the record had then, and stands in for it once it is gone. */
export interface ResourceLink {
  type: AgentResourceType;
  id: string;
  label: string;
}

export interface StoredProject extends Stored {
  name: string;
  description: string;
  instructions: string;
  links: ResourceLink[];
}
export const PROJECT = defineKind<StoredProject>("agent_project");

export interface StoredThread extends Stored {
  title: string;
  project: number | null;
  createdAt: string;
  metadata: AgentContext["metadata"];
  skill: PinnedSkill | null;
  /** Oldest first. Only the last one can be busy. */
  runs: number[];
  /** Text from outside has reached the model here, and may be giving it orders. */
  hasForeignText: boolean;
}
export const THREAD = defineKind<StoredThread>("agent_thread");

/** The question about the first call that has no result yet. The call itself stands in the messages. */
interface Question {
  confirmationId: string;
  fields: Fields;
  revision?: number;
}

/** Held in memory with its items, since a client may ask for all conversations whole. */
export interface StoredRun extends Stored {
  thread: number;
  /** The first version of the answer that this run regenerates. */
  original: number | null;
  task: AgentTask;
  skill: PinnedSkill | null;
  /** All its events, folded. Without its id, which the record has. */
  shown: Omit<AgentRun, "id">;
  updatedAt: string;
  question: Question | null;
  sources: ResourceLink[];
  /** The tasks that its request names or that it meant to change, and those that it did change. */
  namedTodos: number[];
  changedTodos: number[];
  /** Of its last signed event. */
  signature: string;
}
export const RUN = defineKind<StoredRun>("agent_thread_run");

export interface StoredEvent extends Bulky {
  change: AgentRunChange;
  createdAt: string;
  signature?: string;
}
export const EVENT = defineBulkyKind<StoredEvent>("agent_run_event");

/** What model and tools said in a run, after the request. */
interface StoredMessage extends Bulky {
  message: ModelMessage;
}
export const MESSAGE = defineBulkyKind<StoredMessage>("agent_run_message");

export const showRun = ({ id, shown }: StoredRun): AgentRun => ({ id: `${id}`, ...shown });
