import { readFileSync } from "node:fs";
import { isIP } from "node:net";
import { type ConnectionOptions, checkServerIdentity, createSecureContext, rootCertificates } from "node:tls";
import { Refusal } from "../../core/http";
import { checkedAddress } from "../../core/outbound";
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

/** Where to connect for a host: the address that was checked, with a certificate that must be the host's. */
export async function dial(host: string) {
  const address = await checkedAddress(host, { mayBePrivate: isAllowedPrivate(host) }).catch((error) => {
    throw new MailFailure("unreachable", error instanceof Refusal ? `${error.message}：${host}` : undefined);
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

/** What a connection that did not come about means to the user. Its own text may quote a password, and is never shown. */
export function connectionFailure(error: unknown): MailFailure {
  if (error instanceof MailFailure) return error;
  const { code, message, tlsFailed } = error as { code?: string; message?: string; tlsFailed?: boolean };
  const told = `${code} ${message}`;
  if (/cert|altname|self.signed|unable.to.verify/i.test(told)) return new MailFailure("certificate");
  if (tlsFailed || /ETLS|ERR_SSL|SSL routines|STARTTLS/.test(told))
    return new MailFailure("unreachable", "无法与邮件服务器建立加密连接，请检查端口和加密方式");
  return new MailFailure("unreachable");
}
