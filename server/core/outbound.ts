import { lookup } from "node:dns";
import { isIP, type LookupFunction } from "node:net";
import ipaddr from "ipaddr.js";
import { Refusal } from "./http";

const CONNECT_MS = 10_000;
/** What each address of a name but the last has to answer: a first packet that was lost is sent again after a second. */
const ADDRESS_MS = 2000;
/** A model may think for minutes before its first word. Every caller has a deadline of its own. */
const SILENCE_MS = 300_000;

const privateAddress = () => new Refusal(400, "不能访问本机或内网地址");

export function isPublicAddress(text: string): boolean {
  // The platform takes more for an address, such as fe80::1%eth0.100.
  if (!ipaddr.isValid(text)) return false;
  const address = ipaddr.process(text);
  return (
    address.range() === "unicast" &&
    (address.kind() === "ipv4" || address.match(ipaddr.parseCIDR("2000::/3")))
  );
}

/** Proxy programs such as Clash answer every name with one of these, and lead the connection on by themselves. */
const PLACEHOLDER = /^198\.1[89]\./;
/** The system reads more than dotted numbers as an address, such as 0xc6.0x12.7. */
const NAME = /^([\w-]+\.)*[a-z][\w-]*\.?$/i;

/** Many machines have no way out over IPv6, and a model on Windows' "localhost" listens on IPv4 alone. */
const IPV4_FIRST = { order: "ipv4first" } as const;

/**
 * Against DNS rebinding: checks in the look-up of the connection itself, so that the address checked is the one dialled.
 * A placeholder is only for TLS, where whoever answers must hold a certificate for the name.
 */
const lookUpPublic =
  (mayBePlaceholder: boolean): LookupFunction =>
  (name, options, answer) =>
    lookup(name, { ...options, ...IPV4_FIRST, all: true }, (error, found) => {
      if (error || !found.length) return answer(error, []);
      const takesPlaceholder = mayBePlaceholder && NAME.test(name);
      const safe = found.filter(
        ({ address }) => isPublicAddress(address) || (takesPlaceholder && PLACEHOLDER.test(address)),
      );
      const first = safe[0];
      if (!first) return answer(privateAddress(), []);
      return options.all ? answer(null, safe) : answer(null, first.address, first.family);
    });

const lookUpAny: LookupFunction = (name, options, answer) =>
  lookup(name, { ...options, ...IPV4_FIRST }, answer);

/** For connections that are not HTTP: dial the address that this gives, never the name again. */
export const checkedAddress = (host: string, { mayBePrivate = false, mayBePlaceholder = false } = {}) =>
  new Promise<string>((resolve, reject) => {
    const find = mayBePrivate ? (lookup as LookupFunction) : lookUpPublic(mayBePlaceholder);
    find(host, { all: true }, (error, found) => {
      // There is no second try.
      const first = Array.isArray(found) && (found.find(({ family }) => family === 4) ?? found[0]);
      if (first) resolve(first.address);
      else reject(error ?? new Error(`No address for ${host}`));
    });
  });

async function createSenders() {
  const { Agent, fetch } = await import("undici");
  function sender(lookup: LookupFunction) {
    const dispatcher = new Agent({
      connect: { timeout: CONNECT_MS, autoSelectFamilyAttemptTimeout: ADDRESS_MS, lookup },
      // A session's ticket is bytes of a stranger's choice, and the next connection would show them to whoever is dialled.
      maxCachedSessions: 0,
      headersTimeout: SILENCE_MS,
      bodyTimeout: SILENCE_MS,
    });
    // The library declares the platform's request and response once more.
    const send = fetch as unknown as typeof globalThis.fetch;
    return (address: URL, init: RequestInit) =>
      send(address, { ...init, redirect: "manual", dispatcher } as RequestInit);
  }
  return {
    plain: sender(lookUpPublic(false)),
    encrypted: sender(lookUpPublic(true)),
    free: sender(lookUpAny),
  };
}

/** Loaded on first use: most starts never call out. */
let senders: ReturnType<typeof createSenders> | undefined;
function loadSenders() {
  senders ??= createSenders();
  return senders;
}

/** Public-looking names that lead to a port of this machine. Only a test lever fills it. */
export const portsOfTestHosts = new Map<string, number>();

/** For an address that whoever runs the server has set, which may be a private one. Follows no redirect. */
export const fetchTrusted = async (address: URL, init: RequestInit) =>
  (await loadSenders()).free(address, init);

/** Against SSRF, for every address that somebody has entered: refuses what is not on the public internet. Follows no redirect. */
export async function fetchPublic(address: URL, init: RequestInit): Promise<Response> {
  if (!/^https?:$/.test(address.protocol)) throw new Refusal(400, "只能访问 http 或 https 地址");
  const port = portsOfTestHosts.get(address.hostname);
  if (port)
    return fetchTrusted(new URL(`http://127.0.0.1:${port}${address.pathname}${address.search}`), init);
  // A bare address is dialled without any look-up.
  const host = address.hostname.replace(/^\[|\]$/g, "");
  if (isIP(host) && !isPublicAddress(host)) throw privateAddress();
  const { plain, encrypted } = await loadSenders();
  const isPlain = address.protocol === "http:";
  return (isPlain ? plain : encrypted)(address, init).catch((error: Error) => {
    if (!(error.cause instanceof Refusal)) throw error;
    if (!isPlain) throw error.cause;
    // Its name may have a placeholder.
    return fetchPublic(new URL(address.href.replace("http:", "https:")), init);
  });
}

/** The answer behind a public address, each redirect checked again. None where they are too many or lead nowhere. */
export async function followPublic(
  first: URL,
  init: RequestInit,
  fetchOne = fetchPublic,
  mostRedirects = 3,
): Promise<Response | undefined> {
  let address = first;
  for (let redirects = 0; redirects <= mostRedirects; redirects++) {
    const response = await fetchOne(address, init);
    const location = !response.ok && response.status < 400 && response.headers.get("Location");
    if (!location) return response;
    await response.body?.cancel();
    if (!URL.canParse(location, address.href)) break;
    address = new URL(location, address);
  }
  return undefined;
}

/** The unpacked body; none as soon as it passes the limit. */
export async function bytesWithin(response: Response, megabytes: number): Promise<Buffer | undefined> {
  const pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of response.body ?? []) {
    size += piece.length;
    if (size > megabytes * 2 ** 20) return undefined;
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}
