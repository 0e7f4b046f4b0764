import { Readable } from "node:stream";
import { cutText } from "common/text";
import { oneLine } from "../mime/addresses";
import { piecesOf } from "../mime/piecesOf";
import type { ServerSettings } from "../records";
import { CONNECT_MS, connectionFailure, dial } from "./dial";
import { isRefused, MailFailure } from "./mail-server";
import type { SignIn } from "./sign-in";

const SILENCE_MS = 60_000;
const UNCONFIRMED = "发送途中与邮件服务器的连接中断，对方可能已经收到，请确认后再决定是否重发";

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
export async function sendBySmtp(
  settings: ServerSettings,
  signIn: SignIn,
  raw: Buffer,
  from: string,
  to: string[],
) {
  // The library reads the mail once it has signed in. A line lost after that may have lost only the server's yes.
  // In pieces, since it goes through each of them without a pause.
  const source = Readable.from(piecesOf(raw));
  try {
    const { rejected } = await withTransport(settings, signIn, (transport) =>
      transport.sendMail({ envelope: { from, to }, raw: source }),
    );
    return rejected.map(String);
  } catch (error) {
    throw source.readableDidRead && !isRefused(error) ? new MailFailure("unreachable", UNCONFIRMED) : error;
  }
}
