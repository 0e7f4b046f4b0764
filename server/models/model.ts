import type { AgentThinkingSettings } from "common/agent";

/** What the one gateway to AI models takes and gives. Messages are in the wire form, which is also the stored one. */

export interface ToolCall {
  id: string;
  type: "function";
  function: { name: string; arguments: string };
  /** A provider's signature, which it demands back. */
  extra_content?: object;
}

export interface AssistantMessage {
  role: "assistant";
  content: string;
  tool_calls?: ToolCall[];
  /** Never shown; some providers demand it back. */
  reasoning_content?: string;
}

export type ModelMessage =
  | { role: "system" | "user"; content: string }
  | { role: "tool"; tool_call_id: string; content: string }
  | AssistantMessage;

export interface ToolOffer {
  name: string;
  description: string;
  /** A JSON schema. */
  parameters: object;
}

export type Purpose =
  | "agent"
  | "rewrite"
  | "connection-test"
  | "knowledge"
  /** The mail client waits for it, and not for long. */
  | "mail"
  /** A translation or a reply in the mail assistant. */
  | "mail-text"
  | "mail-background";

export interface Step {
  purpose: Purpose;
  messages: ModelMessage[];
  tools?: ToolOffer[];
  thinking?: AgentThinkingSettings;
  signal: AbortSignal;
  /** Gets the whole text so far, each time it has grown, and again where its beginning has turned out to be thoughts. */
  onText?(text: string, hasLostThoughts?: boolean): void;
  /** The answer reached its limit. Without this such an answer is a failure, as one that ends inside a call always is. */
  onCut?(): void;
  /** Rather fail than answer with fewer tokens than the connection has for an answer. */
  needsAllTokens?: boolean;
}

/** A provider, or the script that answers where there is none. A step that has not finished properly throws. */
export type Model = (step: Step) => Promise<AssistantMessage>;
