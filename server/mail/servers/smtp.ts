import { cutText } from "common/text";
import { oneLine } from "../mime/addresses";
import type { ServerSettings } from "../records";
import { CONNECT_MS, connectionFailure, dial } from "./dial";
import { MailFailure } from "./mail-server";
import type { SignIn } from "./sign-in";

const SILENCE_MS = 60_000;

function smtpFailure(error: unknown): MailFailure {
  const {
    code,
    responseCode = 0,
    response,
  } = error as { code?: string; responseCode?: number; response?: string };
  // A 4xx says "not now", which is no verdict on the password.
  if (code === "EAUTH" && Math.floor(responseCode / 100) !== 4) return new MailFailure("password");
  if (code === "EENVELOPE" || code === "EMESSAGE")
    return new MailFailure(
      "refused",
      `邮件服务器拒绝发送这封邮件${response ? `：${cutText(oneLine(response), 200)}` : ""}`,
    );
  return connectionFailure(error);
}

async function connect({ host, port, security, username: user }: ServerSettings, signIn: SignIn) {
  const [{ createTransport }, target, { password, accessToken }] = await Promise.all([
    import("nodemailer"),
    dial(host),
    signIn(),
  ]);
  return createTransport({
    ...target,
    port,
    secure: security === "tls",
    requireTLS: true,
    auth: accessToken ? { type: "OAuth2", user, accessToken } : { user, pass: password },
    // The machine's own name is nobody's business.
    name: "[127.0.0.1]",
    connectionTimeout: CONNECT_MS,
    greetingTimeout: CONNECT_MS,
    socketTimeout: SILENCE_MS,
    disableFileAccess: true,
    disableUrlAccess: true,
  });
}

async function withTransport<Result>(
  settings: ServerSettings,
  signIn: SignIn,
  use: (transport: Awaited<ReturnType<typeof connect>>) => Promise<Result>,
) {
  try {
    return await use(await connect(settings, signIn));
  } catch (error) {
    throw smtpFailure(error);
  }
}

export const proveSmtp = (settings: ServerSettings, signIn: SignIn) =>
  withTransport(settings, signIn, (transport) => transport.verify());

/** Gives the recipients that were refused while others were not. */
export const sendBySmtp = (
  settings: ServerSettings,
  signIn: SignIn,
  raw: Buffer,
  from: string,
  to: string[],
) =>
  withTransport(settings, signIn, async (transport) =>
    (await transport.sendMail({ envelope: { from, to }, raw })).rejected.map(String),
  );
