import { z } from "zod";
import { checkInput } from "../../core/http";
import type { Mailbox } from "../../mail";
import type { Caller } from "../caller";

export interface Chat extends Caller {
  current: Mailbox;
}

export const chatTool = <S extends z.ZodType, Result>(
  description: string,
  schema: S,
  run: (chat: Chat, input: z.output<S>) => Result,
) => ({
  description,
  parameters: z.toJSONSchema(schema, { io: "input" }),
  run: (chat: Chat, input: unknown) => run(chat, checkInput(schema, input)),
});

/** A model may write an id as a number. */
export const threadId = z.coerce.string();
export const texts = z.array(z.string()).max(100).default([]);
