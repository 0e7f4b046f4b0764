export type { AssistantMessage, Model, ModelMessage, Step, ToolCall, ToolOffer } from "./model";
