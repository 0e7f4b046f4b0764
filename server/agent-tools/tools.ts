import type { AgentPlanStep, AgentResourceType } from "common/agent";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { defineTable } from "../core/tables";

/** With the approval mode of the run, this decides whether the user is asked first. */
export type Risk = "read" | "write" | "destructive" | "external";

/** A tool works as the run's user: no argument names one. */
export interface Caller {
  backend: Backend;
  user: number;
  run: string;
  /** What the user has typed in this conversation. */
  requests: string[];
}

/** A record as the model gets it. One with a `type` becomes a source of the answer. */
export interface Row {
  type?: AgentResourceType;
  id: number;
  title: string;
  isForeign?: boolean;
  [fact: string]: unknown;
}

/** Rows and text are cut to size on their way to the model. */
export interface Outcome {
  /** One line, for the user and the model. */
  summary: string;
  rows?: Row[];
  text?: string;
  /** The text was written by somebody outside. */
  isForeign?: boolean;
  /** A page for the client to open. */
  path?: string;
  /** Shown in place of an action. */
  plan?: AgentPlanStep[];
}

export type Fields = { label: string; value: string }[];

/** A call that has been looked at and not yet made. */
export type PreparedCall = {
  /** What it touches, in the user's words. */
  target: string;
  /** The real arguments, whole: the user decides by these. */
  fields?: Fields;
  /** Of the record that it changes. A confirmed call fails when that has changed since the question. */
  revision?: number;
  /** Where these arguments make it worse than the tool's usual call. */
  risk?: Risk;
  /** The task whose panel shows the call. */
  todo?: number;
} & (
  | { /** Runs in the transaction that stores its result. */ run(): Outcome }
  | {
      /** Is noted as begun first, and never repeated by itself. */ runOutside(
        signal: AbortSignal,
      ): Promise<Outcome>;
    }
);

export interface Tool<Input extends z.ZodType = z.ZodType> {
  name: string;
  /** For the user: "添加待办". */
  label: string;
  /** For the model. */
  description: string;
  input: Input;
  risk: Risk;
  /** Each call adds one more, so equal calls are no repetition. */
  isCounting?: true;
  /** How its step is shown where it is no plain reading. */
  activity?: "navigate";
  /** Under this name a skill can require it. */
  capability?: string;
  /** It is offered only while the user has chosen this connector and granted this scope. */
  connector?: { id: string; scope: string };
  /** Changes nothing. Throws a `Refusal` for what cannot be done, so that the user is not asked in vain. */
  prepare(caller: Caller, input: z.output<Input>): PreparedCall;
}

export const AGENT_TOOLS = defineTable<Tool>();

export const toolRow = <Input extends z.ZodType>(tool: Tool<Input>) => AGENT_TOOLS.row(tool);

export const dayInput = z.iso.date("日期格式有误，应为 yyyy-MM-dd");

/** A description has no history, so taking words out of it is asked about like a deletion. */
export const riskOfDescription = (
  before: string | null,
  after: string | null | undefined,
): Risk | undefined =>
  before && after !== undefined && !after?.includes(before) ? "destructive" : undefined;

function inWords(value: unknown) {
  if (typeof value === "boolean") return value ? "是" : "否";
  return value === null || value === "" ? "无" : `${value}`;
}

/** The arguments that were given, under their labels. */
export const fieldsOf = (values: Record<string, unknown>): Fields =>
  Object.entries(values).flatMap(([label, value]) =>
    value === undefined ? [] : { label, value: inWords(value) },
  );
