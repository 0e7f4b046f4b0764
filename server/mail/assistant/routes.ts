/*
 * Maps the HTTP calls of the mail assistant onto its services, in groups of routes built once for
 * a backend. A handler takes the user from the signed-in context, never from the input, checks
 * what was sent against the schemas in `bodies`, calls a service and answers in JSON, or in bytes
 * for a picture. Sending mail and adding a rule also read an idempotency key, so that a repeated
 * request does not do the work twice. Model and picture calls receive the request's abort signal.
 */
import type { MailAIConfig, MailDraftReply } from "common/mail";
import { type Context, Hono } from "hono";
import type { z } from "zod";
import { recordAudit } from "../../core/audit";
import type { Backend } from "../../core/backend";
import { checkInput, idParam, readBody, type SignedIn } from "../../core/http";
import { idempotencyKey, writeOnce } from "../../core/idempotency";
import { mailEngine } from "../engine";
import { keepForeignText } from "../keepForeignText";
import { MailFailure, within } from "../servers/mail-server";
import { ANSWER_WITHIN_MS } from "../sync/createMailboxSync";
import { createMailAccounts } from "./accounts";
import { createAggregateRules } from "./aggregate-rules";
import * as bodies from "./bodies";
import { createSendOnce } from "./createSendOnce";
import { createEmails } from "./emails";
import { createMailAI } from "./mail-ai";
import { mailPictures } from "./pictures";
import { createMailRules } from "./rules";
import { createSorting } from "./sorting";

const DONE = { success: true };

/** The user, and the record that the path names. */
const named = (context: Context<SignedIn>) => [context.var.userId, idParam(context)] as const;

function accountRoutes(backend: Backend) {
  const { mailboxes } = mailEngine(backend);
  const accounts = createMailAccounts(backend);
  return new Hono<SignedIn>()
    .get("/mail/accounts", (context) => context.json(accounts.list(context.var.userId)))
    .post("/mail/accounts", async (context) =>
      context.json(await accounts.add(context.var.userId, await readBody(context, bodies.newAccount))),
    )
    .delete("/mail/accounts/:id", async (context) => {
      // Awaited, so success is reported only after the removal has finished.
      await mailboxes.remove(...named(context));
      return context.json(DONE);
    })
    .post("/mail/accounts/:id/test", async (context) => context.json(await accounts.test(...named(context))))
    .post("/mail/sync/:id", async (context) =>
      context.json({ synced: await mailboxes.sync(...named(context)) }),
    )
    .post("/mail/sync-all", async (context) =>
      context.json({ synced: await accounts.syncAll(context.var.userId) }),
    );
}

function emailRoutes(backend: Backend) {
  const { messages } = mailEngine(backend);
  const emails = createEmails(backend);
  // Created with the routes and not per request, because it has to remember earlier sendings. The
  // audit entry is written inside the wrapped function: a repeat answered from memory adds no
  // second entry, and a sending that fails adds none.
  const sendOnce = createSendOnce(async (actor, mail: z.output<typeof bodies.outgoingEmail>) => {
    const sent = await emails.send(actor, mail);
    recordAudit(backend, { source: "mail", action: "reply_sent", actor });
    return sent;
  });
  return new Hono<SignedIn>()
    .get("/mail/emails", (context) =>
      context.json(emails.list(context.var.userId, checkInput(bodies.emailQuery, context.req.query()))),
    )
    .post("/mail/emails/send", async (context) => {
      const mail = await readBody(context, bodies.outgoingEmail);
      // Started before the time limit and not stopped by it. If the limit passes, a repeat with
      // the same key and the same mail joins this sending instead of starting another.
      const sending = sendOnce(context.var.userId, mail, idempotencyKey(context));
      // The client's own time-out would call it failed, and the user would send it a second time.
      const sent = await within(ANSWER_WITHIN_MS, sending, () => {
        throw new MailFailure(
          "unreachable",
          "邮件服务器还没有答复，邮件可能仍会发出，请稍后查看“已发送”再决定是否重发",
        );
      });
      // `sent` adds the id of the message and the rejected recipients, so success can still come
      // with some of them refused.
      return context.json({ ...DONE, ...sent });
    })
    .get("/mail/emails/:id", async (context) => context.json(await emails.read(...named(context))))
    .delete("/mail/emails/:id", (context) => {
      // Deleting moves the mail to the bin; nothing is erased here.
      messages.move(...named(context), "bin");
      return context.json(DONE);
    })
    .put("/mail/emails/:id/read", async (context) => {
      messages.mark(...named(context), await readBody(context, bodies.readMark));
      return context.json(DONE);
    })
    .put("/mail/emails/:id/star", async (context) => {
      messages.mark(...named(context), await readBody(context, bodies.starMark));
      return context.json(DONE);
    })
    .put("/mail/emails/:id/reply-draft", async (context) => {
      const { content, replaces } = await readBody(context, bodies.replyDraft);
      // Must come before the write, since it throws when the stored draft is not one the client
      // knew of. No await stands between this check and the write, so no other request can change
      // the draft in the meantime.
      keepForeignText(messages.get(...named(context)).replyDraft ?? "", content, replaces);
      // An empty text is stored as null, which removes the draft.
      messages.annotate(...named(context), { replyDraft: content || null });
      return context.json({ draft_content: content } satisfies MailDraftReply);
    })
    .post("/mail/emails/:id/remote-image", async (context) => {
      const { token } = await readBody(context, bodies.pictureRequest);
      // The client sends a token and never an address. If it drops the request, the signal ends
      // the fetch as well.
      const { bytes, type } = await mailPictures(backend).load(
        ...named(context),
        token,
        context.req.raw.signal,
      );
      return context.body(new Uint8Array(bytes), 200, { "Content-Type": type });
    });
}

function aiRoutes(backend: Backend) {
  const { messages } = mailEngine(backend);
  const ai = createMailAI(backend);
  const rules = createMailRules(backend);
  const sorting = createSorting(backend);
  // Joins the owner's stored switches with whether a model is ready now. The PUT route calls it
  // again after saving, so its answer shows the stored state and not an echo of the input.
  const configOf = (owner: number): MailAIConfig => ({
    ...rules.switches(owner),
    configured: ai.isConfigured(),
  });
  return new Hono<SignedIn>()
    .get("/mail/ai/config", (context) => context.json(configOf(context.var.userId)))
    .put("/mail/ai/config", async (context) => {
      rules.setSwitches(context.var.userId, await readBody(context, bodies.aiSwitches));
      return context.json(configOf(context.var.userId));
    })
    .post("/mail/ai/process-all", async (context) =>
      context.json({ processed: await sorting.sortInboxes(context.var.userId, context.req.raw.signal) }),
    )
    .post("/mail/ai/reply/:id", async (context) => {
      const { tone } = await readBody(context, bodies.replyRequest);
      // `messages.get` comes first and throws for a mail that is not the user's, so the model is
      // never asked about it. The draft is only returned; storing it takes a call to the
      // reply-draft route.
      const draft = await ai.draftReply(messages.get(...named(context)), tone, context.req.raw.signal);
      // Reached only when a draft came back; a failed request leaves no entry.
      recordAudit(backend, { source: "mail", action: "reply_drafted", actor: context.var.userId });
      return context.json({ draft });
    })
    .post("/mail/ai/translate/:id", async (context) => {
      const { target_language } = await readBody(context, bodies.translationRequest);
      // Fetched under the user's id before any text goes to the model, as for a reply.
      const message = messages.get(...named(context));
      return context.json({
        translation: await ai.translate(message, target_language, context.req.raw.signal),
      });
    });
}

function ruleRoutes(backend: Backend) {
  const rules = createMailRules(backend);
  const aggregateRules = createAggregateRules(backend);
  return new Hono<SignedIn>()
    .get("/mail/rules", (context) => context.json(rules.list(context.var.userId)))
    .post("/mail/rules", async (context) => {
      const user = context.var.userId;
      // Read and checked before `writeOnce`, whose callbacks are synchronous and could not wait
      // for the body.
      const wanted = await readBody(context, bodies.mailRule);
      // The callbacks cover a first request and a repeated one: `write` adds the rule and gives
      // its id, `find` loads a rule by such an id, and `change` puts the wanted values into a rule
      // that is already there.
      const rule = writeOnce(backend, user, idempotencyKey(context), {
        scope: "mail_rule",
        write: () => rules.add(user, wanted).id,
        find: (id) => rules.find(user, id),
        change: ({ id }) => rules.change(user, id, wanted),
      });
      return context.json(rule);
    })
    .put("/mail/rules/:id", async (context) =>
      context.json(rules.change(...named(context), await readBody(context, bodies.mailRule))),
    )
    .delete("/mail/rules/:id", (context) => {
      rules.remove(...named(context));
      return context.json(DONE);
    })
    .get("/mail/aggregate-rules", (context) => context.json(aggregateRules.list(context.var.userId)))
    .post("/mail/aggregate-rules", async (context) =>
      context.json(aggregateRules.add(context.var.userId, await readBody(context, bodies.newAggregateRule))),
    )
    .delete("/mail/aggregate-rules/:id", (context) => {
      // Only the grouping goes; the mail it gathered stays in its folders.
      aggregateRules.remove(...named(context));
      return context.json(DONE);
    });
}

/**
 * Each entry takes the backend and returns an app of its own. The paths start at /mail, so a
 * prefix such as /api has to come from whoever mounts them.
 */
export const ASSISTANT_ROUTES = [accountRoutes, emailRoutes, aiRoutes, ruleRoutes];
