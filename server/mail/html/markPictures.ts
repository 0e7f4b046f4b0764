import { createHash } from "node:crypto";
import type { Attachment } from "../mime/types";
import { embeddedPictures } from "../mime/withInlinePictures";
import { sanitizeMail } from "./sanitizeMail";

const MOST_PICTURES = 100;

/** The sanitised HTML with a mark for each remote picture, and the address that each token stands for. */
export function markPictures(html: string, attachments: Attachment<Buffer>[] = []) {
  const addresses = new Map<string, string>();
  const withheld = new Set<string>();
  const marked = sanitizeMail(html, {
    embeddedPicture: embeddedPictures(attachments),
    remotePicture(address) {
      const token = createHash("sha256").update(address).digest("base64url").slice(0, 22);
      if (addresses.size < MOST_PICTURES) addresses.set(token, address);
      if (addresses.has(token)) return { token };
      withheld.add(token);
      return undefined;
    },
  });
  return { html: marked, addresses, count: addresses.size + withheld.size };
}
