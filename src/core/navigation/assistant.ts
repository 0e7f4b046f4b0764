import { create } from "zustand";

export const OPEN_ASSISTANT = "open-ai-assistant";

/** Opens the agent workspace with a prompt, from anywhere. */
export const askAssistant = (prompt: string) =>
  window.dispatchEvent(new CustomEvent(OPEN_ASSISTANT, { detail: { prompt } }));

/** What was asked from elsewhere. The composer takes it over and empties it. */
export const useAssistantPrompt = create<{ prompt: string }>(() => ({ prompt: "" }));
