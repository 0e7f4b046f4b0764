const OWN_PAGE =
  /^\/(agent|todos|matrix|calendar|anniversaries|habits|notes|cloud-notes|mail|reading|knowledge|knowledge-bases|settings|passwords)($|[/?#])/;

/** Only our own pages and plain web addresses may become links: a model wrote the text. */
export function resolveSafeLink(url: string) {
  if (OWN_PAGE.test(url) && ![...url].some((sign) => sign === "\\" || sign < " "))
    return { href: url, internal: true };
  try {
    const { href, protocol, username, password } = new URL(url);
    return /^https?:$/.test(protocol) && !username && !password ? { href, internal: false } : undefined;
  } catch {
    return undefined;
  }
}
