import { createHash } from "node:crypto";
import type { MiddlewareHandler } from "hono";

/** Images, media, frames and styles stay free: notes and mail bring them from anywhere. */
const policy = (scripts: string[]) =>
  `script-src ${scripts.join(" ")}; object-src 'none'; base-uri 'none'; frame-ancestors 'self'`;

/** For a host page of our own, whose inline scripts may run as they stand in it. */
export function hostPagePolicy(html: string): string {
  const hashes = [...html.matchAll(/<script\b[^>]*>([\s\S]*?)<\/script>/g)].flatMap(([, code]) =>
    // The browser hashes what it has parsed, and there every line ends alike.
    code ? `'sha256-${createHash("sha256").update(code.replace(/\r\n?/g, "\n")).digest("base64")}'` : [],
  );
  return policy(["'self'", ...hashes]);
}

/** For what users uploaded: opened as a page, it runs nothing and is no part of our origin. */
export const UPLOAD_POLICY = `${policy(["'none'"])}; sandbox`;

const HEADERS = Object.entries({
  "Content-Security-Policy": policy(["'self'"]),
  // Under "no-referrer" a browser would call the origin of our own forms "null".
  "Referrer-Policy": "same-origin",
  "X-Content-Type-Options": "nosniff",
});

/** The content security policy and its like, on every answer that does not bring its own. */
export const safetyHeaders: MiddlewareHandler = async (context, next) => {
  await next();
  const { headers } = context.res;
  for (const [name, value] of HEADERS) if (!headers.has(name)) headers.set(name, value);
  // A proxy may be told to cache without heeding Cache-Control. Vary still keeps users apart there; nginx knows the star
  // only where it stands alone.
  const caching = headers.get("Cache-Control") ?? "";
  if (caching.includes("no-store")) headers.set("Vary", "*");
  else if (caching.includes("private")) headers.append("Vary", "Authorization, Cookie");
};
