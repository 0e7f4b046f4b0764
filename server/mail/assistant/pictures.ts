import { notFound, Refusal } from "../../core/http";
import { perBackend } from "../../core/jobs";
import { mailEngine } from "../engine";
import { fetchPicture } from "../html/fetchPicture";

const REMEMBERED_MAILS = 20;
/** A frame asks for four at a time, and those of the mail just left may still be under way. */
const FETCHES_AT_ONCE = 12;

/** The image proxy: it fetches what a token stands for in one mail of the user, and takes no address. */
export const mailPictures = perBackend((backend) => {
  const { messages, files } = mailEngine(backend);
  // Else each picture of a mail would parse and sanitise it again.
  const addressesOf = new Map<number, Map<string, string>>();
  const fetching = new Map<number, number>();
  const count = (owner: number, by: number) => fetching.set(owner, (fetching.get(owner) ?? 0) + by);

  async function mark(owner: number, id: number) {
    // On first use, as `loadSanitizer`.
    const { markPictures } = await import("../html/markPictures");
    const mail = await messages.read(owner, id);
    const marked = markPictures(mail.html, await files.pictures(mail));
    addressesOf.delete(id);
    addressesOf.set(id, marked.addresses);
    for (const oldest of addressesOf.keys())
      if (addressesOf.size > REMEMBERED_MAILS) addressesOf.delete(oldest);
    return { ...marked, text: mail.text };
  }

  async function load(owner: number, id: number, token: string, signal: AbortSignal) {
    messages.get(owner, id);
    const address = addressesOf.get(id)?.get(token) ?? (await mark(owner, id)).addresses.get(token);
    if (!address) throw notFound("这封邮件里没有这张图片");
    if ((fetching.get(owner) ?? 0) >= FETCHES_AT_ONCE) {
      throw new Refusal(429, "图片请求过于频繁，请稍后重试", {}, { "Retry-After": "1" });
    }
    count(owner, 1);
    return fetchPicture(address, signal).finally(() => count(owner, -1));
  }

  return { mark, load };
});
