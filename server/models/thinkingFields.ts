import type { AgentThinkingSettings } from "common/agent";

const BY_TYPE = ["deepseek", "moonshot", "zhipu", "volcengine"];
const BY_SWITCH = ["qwen", "siliconflow"];
const WITH_EFFORT = ["openai", "deepseek", "volcengine", "custom"];

/** The protocol has no word for thinking, so each provider has made its own. */
export const thinkingFields = (provider: string, { enabled, effort }: AgentThinkingSettings) => ({
  ...(BY_TYPE.includes(provider) && { thinking: { type: enabled ? "enabled" : "disabled" } }),
  ...(BY_SWITCH.includes(provider) && { enable_thinking: enabled }),
  ...(enabled && WITH_EFFORT.includes(provider) && { reasoning_effort: effort }),
  // Its model thinks until it is told not to.
  ...(provider === "local" && { reasoning_effort: enabled ? effort : "none" }),
});
