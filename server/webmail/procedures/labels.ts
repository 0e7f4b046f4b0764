import type { MailLabel } from "common/webmail";
import { z } from "zod";
import { DONE, id, inMailbox, procedure, router } from "../rpc";
import { systemLabel, userLabel } from "../views";

const SYSTEM_LABELS = `INBOX SENT DRAFT SPAM TRASH UNREAD STARRED IMPORTANT SNOOZED
  CATEGORY_PERSONAL CATEGORY_UPDATES CATEGORY_PROMOTIONS CATEGORY_FORUMS`.split(/\s+/);

/** It goes into a style as it stands. */
const colorText = z.string().regex(/^(#[\da-f]{3,8})?$/i);

const labelInput = inMailbox.extend({
  name: z.string().max(200, "标签名称过长"),
  color: z
    .object({ backgroundColor: colorText, textColor: colorText })
    .optional()
    .transform((color) => (color?.backgroundColor ? color : undefined)),
});

export const labelProcedures = router({
  list: procedure
    .input(inMailbox.optional())
    .query(({ ctx, input }): MailLabel[] => [
      ...SYSTEM_LABELS.map(systemLabel),
      ...ctx.mail.labels.list(ctx.owner, ctx.mailbox(input?.connectionId).id).map(userLabel),
    ]),

  create: procedure
    .input(labelInput)
    .mutation(({ ctx, input }) =>
      userLabel(ctx.mail.labels.create(ctx.owner, ctx.mailbox(input.connectionId).id, input)),
    ),

  update: procedure.input(labelInput.extend({ id })).mutation(({ ctx: { mail, owner }, input }) => {
    mail.labels.update(owner, input.id, input);
    return DONE;
  }),

  delete: procedure.input(inMailbox.extend({ id })).mutation(({ ctx: { mail, owner }, input }) => {
    mail.labels.remove(owner, input.id);
    return DONE;
  }),
});
