/*
 * Keeps mail templates per owner in a collection of the kind TEMPLATE. create passes the body
 * through withPictureBytes, checks its length and then stores it through writeOnce, while list
 * gives the collection's order reversed. toTemplate turns the records into what the client gets,
 * with the id as a string.
 */
import type { EmailTemplate } from "common/webmail";
import { z } from "zod";
import type { Stored } from "../../core/data";
import { notFound, Refusal } from "../../core/http";
import { writeOnce } from "../../core/idempotency";
import { defineKind } from "../../core/kinds";
import { type Caller, toId } from "../caller";
import { DONE, id, procedure, router } from "../rpc";
import { withPictureBytes } from "../written-pictures";

type StoredTemplate = Omit<EmailTemplate, "id"> & Stored;

const TEMPLATE = defineKind<StoredTemplate>("webmail-template");

const templatesOf = ({ backend }: Caller) => backend.data.collection(TEMPLATE);

const toTemplate = ({ id, name, subject, body, to, cc, bcc }: StoredTemplate): EmailTemplate => ({
  id: String(id),
  name,
  subject,
  body,
  to,
  cc,
  bcc,
});

/**
 * 5,242,880, compared with the length of a string and so in UTF-16 units, not bytes.
 */
const LONGEST_BODY = 5 * 2 ** 20;

const addresses = z.array(z.string()).optional();

const newTemplate = z.object({
  name: z.string().trim().min(1, "请输入模板名称").max(200, "模板名称过长"),
  subject: z.string().default(""),
  body: z.string().default(""),
  to: addresses,
  cc: addresses,
  bcc: addresses,
  key: id.optional(),
});

export const templateProcedures = router({
  list: procedure.query(({ ctx }) => ({
    templates: templatesOf(ctx).list(ctx.owner).map(toTemplate).reverse(),
  })),

  create: procedure.input(newTemplate).mutation(async ({ ctx, input: { key, ...input } }) => {
    // Comes before the check, so the limit holds for the body as it will be stored, and before
    // writeOnce, whose callbacks here do not wait for anything.
    const body = await withPictureBytes(ctx, input.body);
    if (body.length > LONGEST_BODY) throw new Refusal(400, "模板内容过大，请去掉其中的图片后重试");
    const templates = templatesOf(ctx);
    // A call repeated with the same key updates the known template with the fields sent now.
    const template = writeOnce(ctx.backend, ctx.owner, key, {
      scope: "webmail-template",
      write: () => templates.insert(ctx.owner, { ...input, body }).id,
      find: (known) => templates.get(ctx.owner, known),
      change: (known) => templates.update(ctx.owner, known.id, { ...input, body }),
    });
    return { template: toTemplate(template) };
  }),

  delete: procedure.input(z.object({ id })).mutation(({ ctx, input }) => {
    if (!templatesOf(ctx).remove(ctx.owner, toId(input.id))) throw notFound("模板不存在或已被删除");
    return DONE;
  }),
});
