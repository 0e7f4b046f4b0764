import type { ParsedMail } from "./types";

/** One part can be named any number of times. */
const BUDGET = 40 * 2 ** 20;

/** The HTML of a mail with its "cid:" pictures as data addresses, so that it stands by itself. */
export function withInlinePictures({ html, attachments }: Pick<ParsedMail, "html" | "attachments">) {
  const addresses = new Map<string, string>();
  for (const { contentId, mimeType, content } of attachments) {
    if (!contentId || !/^image\/[\w.+-]+$/.test(mimeType)) continue;
    const address = `data:${mimeType};base64,${content.toString("base64")}`;
    addresses.set(contentId, address).set(encodeURIComponent(contentId), address);
  }
  let budget = BUDGET;
  return html.replace(/\bcid:([^\s"')>]+)/gi, (written, name: string) => {
    const address = addresses.get(name);
    if (!address || address.length > budget) return written;
    budget -= address.length;
    return address;
  });
}
