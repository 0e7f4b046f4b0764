import { Readable } from "node:stream";
import { piecesOf } from "../mime/piecesOf";
import type { ServerSettings } from "../records";
import { CONNECT_MS, connectionFailure, dial, type LineError, serverWordsIn } from "./dial";
import { isRefused, MailFailure } from "./mail-server";
import { type SignIn, withNextToken } from "./sign-in";

const SILENCE_MS = 60_000;
/** Some refuse the right password while they are busy. */
const NOT_LET_IN = "发件服务器拒绝了登录，请稍后重试，仍不行时请重新连接邮箱";
const UNCONFIRMED = "发送途中与邮件服务器的连接中断，对方可能已经收到，请确认后再决定是否重发";

function smtpFailure(error: LineError, secret: string): MailFailure {
  const { code, responseCode = 0, response } = error;
  const words = serverWordsIn(error, secret);
  // A 4xx says "not now", which is no verdict on the password.
  if (code === "EAUTH" && Math.floor(responseCode / 100) !== 4)
    return new MailFailure("password", undefined, words);
  if (code === "EENVELOPE" || code === "EMESSAGE")
    return new MailFailure("refused", `邮件服务器拒绝发送这封邮件${response ? `：${words}` : ""}`);
  return connectionFailure(error, secret);
}

async function connect(server: ServerSettings, signIn: SignIn) {
  const { port, security, username: user } = server;
  const [{ createTransport }, target, { password, accessToken }] = await Promise.all([
    import("nodemailer"),
    dial(server),
    signIn(),
  ]);
  const transport = createTransport({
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
  return { transport, secret: accessToken ?? password };
}

async function withTransport<Result>(
  settings: ServerSettings,
  signIn: SignIn,
  use: (transport: Awaited<ReturnType<typeof connect>>["transport"]) => Promise<Result>,
) {
  const { transport, secret } = await connect(settings, signIn).catch((error) =>
    Promise.reject(connectionFailure(error)),
  );
  try {
    return await use(transport);
  } catch (error) {
    throw smtpFailure(error as LineError, secret);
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
  let source = Readable.from([]);
  try {
    const { rejected } = await withNextToken(signIn, (signIn) =>
      withTransport(settings, signIn, (transport) => {
        // In pieces, since it goes through each of them without a pause.
        source = Readable.from(piecesOf(raw));
        return transport.sendMail({ envelope: { from, to }, raw: source });
      }),
    );
    return rejected.map(String);
  } catch (error) {
    const { kind, serverWords } = error as MailFailure;
    // A withdrawn token is no answer of this server, and will not do later either.
    const isAnswer = /^\d{3} /.test(serverWords);
    if (kind === "password" && isAnswer) throw new MailFailure(kind, `${NOT_LET_IN}：${serverWords}`);
    if (!source.readableDidRead || isRefused(error)) throw error;
    throw new MailFailure("unreachable", UNCONFIRMED, serverWords);
  }
}
