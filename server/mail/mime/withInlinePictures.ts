import { imageFormat, imageType } from "../../core/images";
import type { Attachment } from "./types";

/** One part can be named any number of times. */
const BUDGET = 40 * 2 ** 20;

/** Gives a data address for what "cid:" addresses name, as long as it is a picture and there is room. */
export function embeddedPictures(attachments: Attachment<Buffer>[]) {
  const parts = new Map<string, Buffer>();
  for (const { contentId, content } of attachments)
    if (contentId) parts.set(contentId, content).set(encodeURIComponent(contentId), content);
  let budget = BUDGET;
  return (name: string) => {
    const content = parts.get(name);
    const format = content && imageFormat(content);
    if (!format || content.length > budget) return undefined;
    budget -= content.length;
    return `data:${imageType(format)};base64,${content.toString("base64")}`;
  };
}

/** HTML with its "cid:" pictures as data addresses, so that it stands by itself. */
export function withInlinePictures(html: string, attachments: Attachment<Buffer>[]) {
  const addressOf = embeddedPictures(attachments);
  return html.replace(/\bcid:([^\s"')>]+)/gi, (written, name: string) => addressOf(name) ?? written);
}
