/*
 * Decides how an image address is fetched, by which key two mentions count as the same image, and
 * whether its loss ends the download. Uploaded images are tried first, then attachments, then
 * general addresses, and undefined means that the image is left alone.
 */
import { API_BASE } from "@/core/host";
import { noteUploadFileName } from "../editor/image-addresses";

export interface CloudImageSource {
  key: string;
  url: string;
  /** Below the API's base, to be fetched with the user's token. */
  apiPath?: string;
  /** Without it the whole download fails. */
  required: boolean;
}

const ATTACHMENT = /^\/api(\/cloud-notes\/attachments\/(\d+)\/download)$/;

export function classifyImageSource(address: string): CloudImageSource | undefined {
  const upload = noteUploadFileName(address);
  if (upload)
    return { key: `upload:${upload}`, url: address, apiPath: `/notes/images/${upload}`, required: true };

  // A relative `API_BASE` is completed by the page's address.
  const { origin } = new URL(API_BASE, location.href);
  let url: URL;
  try {
    url = new URL(address, origin);
  } catch {
    return undefined;
  }
  const isOwn = url.origin === origin;
  // The path "/api/cloud-notes/attachments/7/download" gives "/cloud-notes/attachments/7/download"
  // and the id "7". Without a match both are undefined.
  const [, apiPath, id] = (isOwn && ATTACHMENT.exec(url.pathname)) || [];
  if (apiPath) return { key: `attachment:${id}`, url: address, apiPath, required: true };

  const isLocal = url.protocol === "blob:" || address.startsWith("data:image/");
  if (!isLocal && !/^https?:$/.test(url.protocol)) return undefined;
  return { key: url.href, url: url.href, required: isLocal || isOwn };
}
