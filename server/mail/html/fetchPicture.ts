/*
 * Loads one picture and returns its bytes with a type read from those bytes, whatever the server
 * called it. Pictures of the demo domain are made locally; others are downloaded within one time
 * limit and a size limit. Failures of the download become a Refusal with a status and a message
 * for the reader.
 */
import { Refusal } from "../../core/http";
import { imageFormat } from "../../core/images";
import { bytesWithin, followPublic } from "../../core/outbound";
import { DEMO_DOMAIN } from "../servers/demo-domain";
import { demoPicture } from "../servers/demo-pictures";

const MOST_MEGABYTES = 10;
const TIME_LIMIT_MS = 12_000;

async function download(address: URL, signal: AbortSignal): Promise<Buffer> {
  const response = await followPublic(address, { signal, headers: { Accept: "image/*" } });
  if (!response) throw new Refusal(502, "图片的跳转过多或有误，没有加载");
  if (!response.ok) {
    // The body won't be read, so it is given up to free its connection.
    await response.body?.cancel();
    throw new Refusal(502, `图片无法加载（状态 ${response.status}）`);
  }
  const bytes = await bytesWithin(response, MOST_MEGABYTES);
  if (!bytes) throw new Refusal(502, `图片超过 ${MOST_MEGABYTES} MB，没有加载`);
  return bytes;
}

/** A raster picture from the public internet. Its server learns nothing of the reader: no cookie, no referrer. */
export async function fetchPicture(address: string, signal: AbortSignal, timeLimitMs = TIME_LIMIT_MS) {
  const url = new URL(address);
  // One clock for the whole download: a redirect doesn't start it anew.
  const timeLimit = AbortSignal.timeout(timeLimitMs);
  const bytes =
    url.hostname === DEMO_DOMAIN
      ? demoPicture(url.pathname)
      : await download(url, AbortSignal.any([signal, timeLimit])).catch((error) => {
          // A Refusal from further down keeps its own status, such as 400 for an inward address.
          // The caller's own abort counts as a failed connection, 502, not as a timeout.
          if (error instanceof Refusal) throw error;
          throw timeLimit.aborted
            ? new Refusal(504, "图片加载超时")
            : new Refusal(502, "无法连接到图片的服务器");
        });
  const format = imageFormat(bytes);
  if (!format) throw new Refusal(502, "这个地址不是可以显示的图片");
  return { bytes, type: `image/${format.replace("jpg", "jpeg")}` };
}
