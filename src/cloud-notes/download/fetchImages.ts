/*
 * Fetches images with four workers that draw from one queue and share a byte count and an abort
 * signal. Results are collected as they arrive, so a path takes its number from the place in
 * `sources`, not from the order of arrival. An image that is not required may drop out, while a
 * limit, the timeout or the loss of a required one rejects the whole call.
 */
import { authorizedFetch } from "@/core/api";
import type { CloudImageSource } from "./classifyImageSource";

/**
 * It is also the list of what is accepted: any other type counts as no image.
 */
const IMAGE_EXTENSION_BY_TYPE = new Map([
  ["image/png", "png"],
  ["image/jpeg", "jpg"],
  ["image/gif", "gif"],
  ["image/webp", "webp"],
  ["image/avif", "avif"],
  ["image/svg+xml", "svg"],
  ["image/bmp", "bmp"],
  ["image/x-icon", "ico"],
]);

const LARGEST_IMAGE = 20 * 2 ** 20;
const LARGEST_TOTAL = 100 * 2 ** 20;
const WORKERS = 4;
const PATIENCE_MS = 60_000;

/**
 * A class of its own lets `work` tell a broken limit from a failed image, so it ends the download
 * even for an image that is not required.
 */
class TooLarge extends Error {}

interface FetchedImage {
  key: string;
  path: string;
  bytes: ArrayBuffer;
}

/** Piece by piece, so that a limit stops it before the whole is held. */
async function readWithin(body: ReadableStream<Uint8Array<ArrayBuffer>>, total: { bytes: number }) {
  const reader = body.getReader();
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  let size = 0;
  try {
    for (let next = await reader.read(); !next.done; next = await reader.read()) {
      size += next.value.length;
      total.bytes += next.value.length;
      // Exactly 20 MB still passes. The total includes the pieces that other workers are reading
      // at the same time.
      if (size > LARGEST_IMAGE || total.bytes > LARGEST_TOTAL)
        throw new TooLarge("笔记图片过大，请减少图片后重试");
      pieces.push(next.value);
    }
  } finally {
    // After a broken limit this stops the transfer. An error of the cancelling itself is dropped,
    // so that it cannot hide the first one.
    await reader.cancel().catch(() => {});
    reader.releaseLock();
  }
  return new Blob(pieces).arrayBuffer();
}

/** The images that arrived. One of another site may be missing; any other failure ends them all. */
export async function fetchImages(sources: CloudImageSource[]): Promise<FetchedImage[]> {
  const stop = new AbortController();
  const { signal } = stop;
  const total = { bytes: 0 };
  const fetched: FetchedImage[] = [];
  // One iterator serves all workers, so each entry goes to a single worker.
  const waiting = sources.entries();

  async function fetchImage({ key, url, apiPath }: CloudImageSource, number: number) {
    const response = await (apiPath
      ? authorizedFetch(apiPath, { signal })
      : fetch(url, { signal, credentials: "omit", referrerPolicy: "no-referrer" }));
    const [type = ""] = (response.headers.get("Content-Type") ?? "").split(";");
    const extension = IMAGE_EXTENSION_BY_TYPE.get(type.trim().toLowerCase());
    if (!response.ok || !extension || !response.body) throw new Error("Not an image");
    // A missing header becomes 0 and passes, which leaves the limit to `readWithin`.
    if (Number(response.headers.get("Content-Length")) > LARGEST_IMAGE) {
      throw new TooLarge("单张图片超过 20 MB，请压缩图片后重试");
    }
    const bytes = await readWithin(response.body, total);
    if (bytes.byteLength === 0) throw new Error("An empty image");
    return { key, path: `images/image-${`${number}`.padStart(3, "0")}.${extension}`, bytes };
  }

  async function work() {
    for (const [index, source] of waiting) {
      try {
        fetched.push(await fetchImage(source, index + 1));
      } catch (error) {
        // This comes first, because an aborted request would otherwise look like a lost image and
        // be skipped if not required.
        if (signal.aborted) throw new Error("图片下载超时或已中断，请重试");
        if (error instanceof TooLarge) throw error;
        if (source.required) throw new Error("笔记图片读取失败，请确认图片仍可查看后重试");
      }
    }
  }

  // One limit for the whole set, not for each image.
  const timer = setTimeout(() => stop.abort(), PATIENCE_MS);
  try {
    await Promise.all(Array.from({ length: WORKERS }, work));
    return fetched;
  } finally {
    clearTimeout(timer);
    // When one worker has thrown, this ends the requests of the others. After a success nothing is
    // left to abort.
    stop.abort();
  }
}
