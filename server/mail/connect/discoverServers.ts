/*
 * Works out the IMAP and SMTP settings for a mail address without contacting the mail servers. The
 * demonstration domain and the listed providers are answered at once. For other domains the mail
 * exchanger is matched to a known host, then the domain's SRV records are used, and what is still
 * missing is filled with conventional names. A failed or silent lookup counts as empty, so it
 * leads to a guess and not to an error.
 */
import type { SrvRecord } from "node:dns";
import { Resolver } from "node:dns/promises";
import { domainToASCII } from "node:url";
import {
  type MailProviderPreset,
  mailProviderPresets,
  type ServerAddress,
  type ServerSettings,
} from "common/mail-presets";
import { Refusal } from "../../core/http";
import { isAddress } from "../mime/addresses";
import { DEMO_DOMAIN } from "../servers/demo-domain";
import { OAUTH_PROVIDER_NAMES, OAUTH_PROVIDERS, type OAuthProvider, oauthClient } from "./oauth-providers";

export interface Discovery {
  /** Anything but "guess" is complete. */
  source: "preset" | "mx" | "srv" | "guess";
  imap: ServerSettings;
  smtp: ServerSettings;
  serverSavesSent: boolean;
  note?: string;
  helpUrl?: string;
  oauthProvider?: OAuthProvider;
  /** Only a sign-in at the provider would do, and this server has none set up. */
  requiresOAuth?: boolean;
}

type Lookups = Pick<Resolver, "resolveMx" | "resolveSrv" | "cancel">;

/**
 * One limit for all lookups of a call together, not for each.
 */
const TIME_LIMIT_MS = 4500;

/** By the name of the host that takes a domain's mail. */
const PRESET_OF_MX: [RegExp, string][] = [
  [/\.qq\.com$/, "exmail"],
  [/\.(mxmail\.netease|qiye\.163)\.com$/, "netease-enterprise"],
  [/\.(mxhichina|aliyun)\.com$/, "aliyun-enterprise"],
  [/\.(google|googlemail)\.com$/, "gmail"],
  [/\.icloud\.com$/, "icloud"],
  [/\.yahoodns\.net$/, "yahoo"],
  [/\.zoho\.com$/, "zoho"],
  [/\.(outlook\.com|mx\.microsoft)$/, "outlook"],
];

function ofPreset(preset: MailProviderPreset, source: Discovery["source"], username: string): Discovery {
  const { imap, smtp, serverSavesSent, note, helpUrl, requiresOAuth } = preset;
  // A provider is offered only if its client is set up. Without one, requiresOAuth is passed on,
  // so the caller can tell that a password will not do.
  const oauthProvider = OAUTH_PROVIDER_NAMES.find(
    (name) => OAUTH_PROVIDERS[name].preset === preset.id && oauthClient(name),
  );
  const found = {
    source,
    imap: { ...imap, username },
    smtp: { ...smtp, username },
    serverSavesSent,
    helpUrl,
  };
  if (!oauthProvider) return { ...found, note, requiresOAuth };
  return {
    ...found,
    oauthProvider,
    note: requiresOAuth ? "Microsoft 邮箱需要授权登录，不能使用普通密码连接。" : note,
  };
}

/** Names are looked up unsigned: one that points out of the domain could be anybody's, and would get the password. */
function serverIn(
  domain: string,
  records: SrvRecord[],
  security: ServerAddress["security"],
): ServerAddress | undefined {
  // The dot before both names lets the domain itself pass but not "evilcorp.cn" for "corp.cn". The
  // lowest priority wins, then the highest weight: of 10/5, 10/20 and 20/90 the second is taken.
  const best = records
    .filter(({ name, port }) => port > 0 && `.${name.toLowerCase()}`.endsWith(`.${domain}`))
    .sort((one, other) => one.priority - other.priority || other.weight - one.weight)[0];
  return best && { host: best.name.toLowerCase(), port: best.port, security };
}

/** The servers of an address, as far as they can be known without asking them. */
export async function discoverServers(
  address: string,
  lookups: Lookups = new Resolver(),
): Promise<Discovery> {
  if (!isAddress(address)) throw new Refusal(400, "请输入有效的邮箱地址");
  // Also turns the domain to lower case, which the comparisons below rely on.
  const domain = domainToASCII(address.split("@")[1] ?? "");
  // A server that was found replaces the guessed host, port and security together; undefined
  // leaves the guess.
  const settings = (source: Discovery["source"], imap?: ServerAddress, smtp?: ServerAddress): Discovery => ({
    source,
    imap: { host: `imap.${domain}`, port: 993, security: "tls", ...imap, username: address },
    smtp: { host: `smtp.${domain}`, port: 465, security: "tls", ...smtp, username: address },
    serverSavesSent: false,
  });
  if (domain === DEMO_DOMAIN)
    return { ...settings("preset"), note: "这是演示邮箱：密码可以随意填写，邮件不会离开本机。" };
  const listed = mailProviderPresets.find(({ domains }) => domains.includes(domain));
  if (listed) return ofPreset(listed, "preset", address);

  const timer = setTimeout(() => lookups.cancel(), TIME_LIMIT_MS);
  // Failures are caught here because `asked` is not awaited when the exchanger already settles the
  // matter.
  const service = (name: string) => lookups.resolveSrv(`_${name}._tcp.${domain}`).catch(() => []);
  const asked = Promise.all([service("imaps"), service("submissions"), service("submission")]);
  try {
    const exchanges = await lookups.resolveMx(domain).catch(() => []);
    const first =
      exchanges.sort((one, other) => one.priority - other.priority)[0]?.exchange.toLowerCase() ?? "";
    // With no exchanger the name is empty and fits no pattern.
    const id = PRESET_OF_MX.find(([host]) => host.test(first))?.[1];
    const hosting = mailProviderPresets.find((preset) => preset.id === id);
    if (hosting) return ofPreset(hosting, "mx", address);

    const [imaps, submissions, submission] = await asked;
    const imap = serverIn(domain, imaps, "tls");
    const smtp = serverIn(domain, submissions, "tls") ?? serverIn(domain, submission, "starttls");
    // One server found is still used, but only both make the source "srv".
    return settings(imap && smtp ? "srv" : "guess", imap, smtp);
  } finally {
    clearTimeout(timer);
    // Ends SRV lookups that may still be running after an early return.
    lookups.cancel();
  }
}
