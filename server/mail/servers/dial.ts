import { readFileSync } from "node:fs";
import { isIP } from "node:net";
import { type ConnectionOptions, checkServerIdentity, createSecureContext, rootCertificates } from "node:tls";
import type { ServerAddress } from "common/mail-presets";
import { decodeText } from "../../core/decodeText";
import { Refusal } from "../../core/http";
import { checkedAddress } from "../../core/outbound";
import { wordsOfService } from "../../core/wordsOfService";
import { MailFailure } from "./mail-server";

export const CONNECT_MS = 10_000;

const contexts = new Map<string, ConnectionOptions["secureContext"]>();

/** The usual authorities and the one of MAIL_CA_FILE. Reading them all takes a while, so it is done once. */
function trustedContext() {
  const file = process.env.MAIL_CA_FILE;
  if (!file) return undefined;
  if (!contexts.has(file))
    contexts.set(file, createSecureContext({ ca: [...rootCertificates, readFileSync(file)] }));
  return contexts.get(file);
}

const isAllowedPrivate = (host: string) =>
  (process.env.MAIL_PRIVATE_HOSTS ?? "")
    .toLowerCase()
    .split(/[\s,]+/)
    .includes(host.toLowerCase());

/** STARTTLS begins in plain text: elsewhere our refusal would repeat the first words of any service at home. */
const STARTTLS_PORTS = [25, 143, 587];

/** Where to connect for a host: the address that was checked, with a certificate that must be the host's. */
export async function dial({ host, port, security }: ServerAddress) {
  const address = await checkedAddress(host, {
    mayBePrivate: isAllowedPrivate(host),
    mayBePlaceholder: security === "tls" || STARTTLS_PORTS.includes(port),
  }).catch((error) => {
    throw error instanceof Refusal
      ? new MailFailure("unreachable", `${error.message}：${host}`)
      : new MailFailure("unreachable", undefined, serverWordsIn(error));
  });
  const servername = isIP(host) ? undefined : host;
  const secureContext = trustedContext();
  const tls: ConnectionOptions = {
    ...(secureContext && { secureContext }),
    ...(servername && { servername }),
    rejectUnauthorized: true,
    checkServerIdentity: (_dialled, certificate) => checkServerIdentity(host, certificate),
  };
  return { host: address, servername, tls };
}

/** What the mail libraries put on their errors. */
export interface LineError extends Partial<Error> {
  code?: string;
  tlsFailed?: boolean;
  /** IMAP's verdict on the sign-in, and the code that came with a refusal. */
  authenticationFailed?: boolean;
  serverResponseCode?: string;
  /** SMTP's code. */
  responseCode?: number;
  /** The answer as text; of some IMAP commands it is not put together yet. */
  response?: unknown;
  responseStatus?: string;
  responseText?: string;
  /** From a server that has hung up. */
  reason?: string;
}

function answerIn({ response, responseStatus, responseText = "", reason }: LineError) {
  if (typeof response !== "string") return responseStatus ? `${responseStatus} ${responseText}` : reason;
  // What is not in UTF-8 comes from the SMTP library as its bytes.
  const text = /[^\0-\xff]/.test(response) ? response : decodeText(Buffer.from(response, "latin1"));
  // The number of an IMAP command says nothing.
  return text.replace(/^\w+ (?=(NO|BAD) )/, "");
}

/** What the server has answered, or else what became of the line. The secret is the one that was sent over it. */
export function serverWordsIn(error: LineError, secret?: string): string {
  const { code = "", message = "" } = error;
  const happened = message.includes(code) ? message : `${code} ${message}`;
  return wordsOfService(answerIn(error) || happened, [secret]);
}

/** What a connection that did not come about means to the user. */
export function connectionFailure(error: LineError, secret?: string): MailFailure {
  if (error instanceof MailFailure) return error;
  const { code, message, tlsFailed } = error;
  const told = `${code} ${message}`;
  const words = serverWordsIn(error, secret);
  if (/cert|altname|self.signed|unable.to.verify/i.test(told))
    return new MailFailure("certificate", undefined, words);
  if (tlsFailed || /ETLS|ERR_SSL|SSL routines|STARTTLS/.test(told))
    return new MailFailure("unreachable", "无法与邮件服务器建立加密连接，请检查端口和加密方式", words);
  return new MailFailure("unreachable", undefined, words);
}
