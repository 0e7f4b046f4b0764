import type { ConnectionList, MailConnection } from "common/webmail";
import { z } from "zod";
import { discoverServers, OAUTH_PROVIDER_NAMES } from "../../mail";
import { DONE, id, procedure, router } from "../rpc";
import { toConnection } from "../views";

const named = z.object({ connectionId: id.min(1) });

const server = z.object({
  host: z.string().trim().min(1, "请填写服务器地址").max(253),
  port: z
    .int("端口应是 1 到 65535 的整数")
    .min(1, "端口应是 1 到 65535 的整数")
    .max(65_535, "端口应是 1 到 65535 的整数"),
  security: z.enum(["tls", "starttls"]),
  username: z.string().trim().max(320),
});

const createRequest = z.object({
  email: z.string().trim(),
  name: z.string().max(200).optional(),
  password: z.string().min(1, "请输入密码或授权码").max(4096),
  providerId: z.string().max(50).optional(),
  imap: server,
  smtp: server,
  serverSavesSent: z.boolean().optional(),
});

const imapProcedures = router({
  discover: procedure
    .input(z.object({ email: z.string().trim() }))
    .query(({ input }) => discoverServers(input.email)),

  create: procedure.input(createRequest).mutation(async ({ ctx: { mail, owner }, input }) => {
    const signingIn = (settings: z.output<typeof server>) => ({
      ...settings,
      username: settings.username || input.email,
    });
    const mailbox = await mail.mailboxes.connect(owner, {
      address: input.email,
      name: input.name,
      provider: input.providerId,
      imap: signingIn(input.imap),
      smtp: signingIn(input.smtp),
      serverSavesSent: input.serverSavesSent,
      secret: input.password,
    });
    return toConnection(mailbox);
  }),

  settings: procedure.input(named).query(({ ctx, input }) => {
    const { address, name, imap, smtp, serverSavesSent, authMethod, provider } = ctx.mailbox(
      input.connectionId,
    );
    const oauthProvider = OAUTH_PROVIDER_NAMES.find((one) => authMethod === "xoauth2" && one === provider);
    return { email: address, name, imap, smtp, serverSavesSent, authMethod, oauthProvider };
  }),
});

export const connectionProcedures = router({
  list: procedure.query(({ ctx: { mail, owner } }): ConnectionList => {
    const mailboxes = mail.mailboxes.list(owner);
    return {
      connections: mailboxes.map(toConnection),
      disconnectedIds: mailboxes.filter(({ state }) => state === "disconnected").map(({ id }) => String(id)),
    };
  }),

  getDefault: procedure.query(({ ctx }): MailConnection | null => {
    const mailbox = ctx.defaultMailbox();
    return mailbox ? toConnection(mailbox) : null;
  }),

  setDefault: procedure.input(named).mutation(({ ctx, input }) => {
    ctx.preferences.setDefaultMailbox(ctx.mailbox(input.connectionId).id);
    return DONE;
  }),

  delete: procedure.input(named).mutation(({ ctx, input }) => {
    ctx.mail.mailboxes.remove(ctx.owner, ctx.mailbox(input.connectionId).id);
    return DONE;
  }),

  imap: imapProcedures,
});
