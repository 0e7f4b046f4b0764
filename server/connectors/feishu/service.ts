import type { StandIn } from "common/stand-ins";

export interface EventFields {
  title: string;
  description: string | null;
  start_time: string;
  end_time: string | null;
  all_day: boolean;
}

export interface TaskFields {
  title: string;
  description: string | null;
  due_date: string | null;
  completed: boolean;
}

/** A record as Feishu has it, under Feishu's id. */
export interface Outside<Fields> {
  id: string;
  fields: Fields;
}

interface FeishuSession extends StandIn {
  appId?: string;
  isSetupPending: boolean;
  /** Why there is no app or no authorisation, in words that name no user and no content. */
  problem?: string;
  /** While the user's authorisation holds. */
  name?: string;
}

/** Feishu, as each user's own app reaches it. A call that fails throws a `Refusal`, never with 401. */
export interface FeishuService {
  /** What is known without asking Feishu. */
  session(user: number): FeishuSession;
  /** Gives the page on which the user confirms the new app. */
  startSetup(user: number): Promise<string>;
  /** Gives the page on which the user grants these modules. */
  startAuthorisation(user: number, modules: string[]): Promise<string>;
  /** Gives the user's name, once they have confirmed. */
  completeAuthorisation(user: number): Promise<string>;
  /** Those that touch the span, and those of `ids` that still exist. */
  events(user: number, wanted: { from: Date; to: Date; ids?: string[] }): Promise<Outside<EventFields>[]>;
  createEvent(user: number, fields: EventFields): Promise<void>;
  tasks(user: number): Promise<Outside<TaskFields>[]>;
  createTask(user: number, fields: TaskFields): Promise<void>;
  changeTask(user: number, id: string, patch: Partial<TaskFields>): Promise<"changed" | "access_denied">;
  texts(user: number, module: "documents" | "minutes"): Promise<{ title: string; text: string }[]>;
}
