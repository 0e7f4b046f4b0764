import { toLocalDateText } from "../days";
import type { PromptType } from "../webmail";
import { chatPrompt } from "./chatPrompt";
import { COMPOSE_PROMPT } from "./compose";
import { RESUMMARIZE_THREAD_PROMPT, SUMMARIZE_MESSAGE_PROMPT, SUMMARIZE_THREAD_PROMPT } from "./summaries";

/** What the mail client's AI follows until the user writes something else. The editor shows them as they are. */
export const defaultSystemPrompts = (today = toLocalDateText(new Date())): Record<PromptType, string> => ({
  Chat: chatPrompt(today),
  Compose: COMPOSE_PROMPT,
  SummarizeThread: SUMMARIZE_THREAD_PROMPT,
  ReSummarizeThread: RESUMMARIZE_THREAD_PROMPT,
  SummarizeMessage: SUMMARIZE_MESSAGE_PROMPT,
});
