import { isIP } from "node:net";
import type { HttpBindings } from "@hono/node-server";
import { parseUrl } from "common/parseUrl";
import type { MiddlewareHandler } from "hono";
import { Refusal } from "./http";

const LOCAL_NAME = /^(localhost|127\.0\.0\.1|\[::1\]|.+\.localhost)$/;
const LOOPBACK_ADDRESS = /^(::1$|(::ffff:)?127\.)/;

/** A client that another local program serves, such as the desktop shell or the mobile shell. */
export const isLocalOrigin = (origin: string) => LOCAL_NAME.test(parseUrl(origin)?.hostname ?? "");

export class BadPublicUrl extends Error {}

/** Where the product stands behind a proxy: the workspace, and the administration console beside it. */
function publicSites(publicUrl: string | undefined): URL[] {
  if (!publicUrl) return [];
  const site = parseUrl(publicUrl);
  if (!site || !/^https?:$/.test(site.protocol)) {
    throw new BadPublicUrl(`PUBLIC_URL must be a whole address, such as https://example.com: ${publicUrl}`);
  }
  return [site, parseUrl(`${site.protocol}//admin.${site.host}`) ?? site];
}

/**
 * Against CSRF and DNS rebinding: another web page may send forms to this server, and may give a name of its own this
 * machine's address. So the origin and the host name of each request must be ours.
 */
export function refuseStrangers(publicUrl?: string): MiddlewareHandler<{ Bindings?: HttpBindings }> {
  const sites = publicSites(publicUrl);

  /** A bare address is no name that a stranger could point at this machine. */
  const isOwnName = (name: string) =>
    LOCAL_NAME.test(name) ||
    isIP(name.replace(/^\[|\]$/g, "")) !== 0 ||
    sites.some(({ hostname }) => hostname === name);

  function isOwnOrigin(origin: string, host: string) {
    if (isLocalOrigin(origin) || sites.some((site) => site.origin === origin)) return true;
    // A proxy hides the scheme, so the host alone is compared; only of the public sites is the scheme known.
    return parseUrl(origin)?.host === host && !sites.some((site) => site.host === host);
  }

  /** What lets a page at this origin in, if it is ours. */
  function adviceFor(origin: string) {
    const page = parseUrl(origin);
    if (!page || !/^https?:$/.test(page.protocol)) return "请在 PUBLIC_URL 中设置它";
    const site = sites.find(({ hostname }) => hostname === page.hostname);
    const isUnsafe = site?.protocol === "https:" && page.protocol === "http:";
    // The console's address follows from the one that is set.
    const isConsole = site !== undefined && site !== sites[0];
    const address = isConsole ? page.origin.replace("//admin.", "//") : page.origin;
    return `请${isUnsafe ? `改用 ${site.origin}，或` : ""}把 PUBLIC_URL 设置为 ${address}`;
  }

  return async (context, next) => {
    const { host, hostname } = new URL(context.req.url);
    // Which names lead here over the network is not ours to know.
    const reachedAt = context.env?.incoming?.socket.localAddress ?? "::1";
    if (LOOPBACK_ADDRESS.test(reachedAt) && !isOwnName(hostname)) {
      throw new Refusal(403, "不能通过这个地址访问，请使用本机地址，或在 PUBLIC_URL 中设置它");
    }
    // A browser names the origin of every such request; without one it comes from another kind of program.
    const origin = context.req.header("Origin");
    const onlyReads = ["GET", "HEAD"].includes(context.req.method);
    if (!onlyReads && origin !== undefined && !isOwnOrigin(origin, host)) {
      throw new Refusal(403, `不接受来自其他网站的请求；如果这是本站的地址，${adviceFor(origin)}`);
    }
    await next();
  };
}
