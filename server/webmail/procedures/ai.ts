import { type AiComposeRequest, PROMPT_TYPES, type WebSearchResult } from "common/webmail";
import { z } from "zod";
import { notFound } from "../../core/http";
import { keepForeignText, replaces } from "../../mail";
import { CHANGING_TOOLS } from "../ai/changing-tools";
import { composeBody, composeSubject } from "../ai/composing";
import { NO_WEB_SEARCH } from "../ai/reading-tools";
import { searchQueryFor } from "../ai/searchQueryFor";
import { summarizeThread } from "../ai/summarizeThread";
import { toId } from "../caller";
import { DONE, id, procedure, router } from "../rpc";

const texts = z.array(z.string());

const composeRequest = z.object({
  prompt: z.string(),
  emailSubject: z.string().optional(),
  to: texts.optional(),
  cc: texts.optional(),
  threadMessages: z
    .array(
      z.object({ body: z.string(), from: z.string(), to: texts, cc: texts.optional(), subject: z.string() }),
    )
    .optional(),
}) satisfies z.ZodType<AiComposeRequest>;

export const aiProcedures = router({
  compose: procedure
    .input(composeRequest)
    .mutation(async ({ ctx, input }) => ({ newBody: await composeBody(ctx, input) })),

  generateEmailSubject: procedure
    .input(z.object({ message: z.string().trim().min(1, "请先写下正文") }))
    .mutation(async ({ ctx, input }) => ({ subject: await composeSubject(ctx, input.message) })),

  generateSearchQuery: procedure
    .input(z.object({ query: z.string().max(1000) }))
    .mutation(async ({ ctx, input }) => ({ query: await searchQueryFor(ctx, input.query) })),

  /** The user's yes to what the assistant has proposed. It can do nothing that the other procedures cannot. */
  applyChange: procedure
    .input(z.object({ connectionId: id, tool: z.string(), input: z.unknown() }))
    .mutation(async ({ ctx, input: { connectionId, tool, input } }) => {
      const change = CHANGING_TOOLS.get(tool)?.run({ ...ctx, current: ctx.mailbox(connectionId) }, input);
      if (!change) throw notFound();
      await change.apply();
      return DONE;
    }),

  webSearch: procedure.input(z.object({ query: z.string() })).mutation(
    (): WebSearchResult => ({
      text: `${NO_WEB_SEARCH}，无法查询背景，也无法判断域名是否可信。请核对发件地址的拼写，并通过你已知的其他渠道向对方确认。`,
      sources: [],
    }),
  ),
});

export const brainProcedures = router({
  generateSummary: procedure
    .input(z.object({ threadId: id }))
    .query(async ({ ctx, input }): Promise<{ data: { short: string } } | null> => {
      const short = await summarizeThread(ctx, toId(input.threadId));
      return short ? { data: { short } } : null;
    }),

  getPrompts: procedure.query(({ ctx }) => ctx.preferences.prompts()),

  updatePrompt: procedure
    .input(
      z.object({
        promptType: z.enum(PROMPT_TYPES),
        content: z.string().max(50_000, "提示词过长，请精简后重试"),
        /** The built-in text is the empty one. */
        replaces,
      }),
    )
    .mutation(({ ctx, input }) => {
      const { promptType, content, replaces } = input;
      keepForeignText(ctx.preferences.prompts()[promptType] ?? "", content, replaces);
      ctx.preferences.savePrompt(promptType, content);
      if (promptType.includes("Summarize")) ctx.mail.threads.forgetSummaries(ctx.owner);
      return DONE;
    }),
});
