import { api } from "@/core/api";

const WORKERS = 4;
const BYTE_BUDGET = 20 * 1024 * 1024;
const TIME_LIMIT_MS = 35_000;
const CACHE_ENTRIES = 96;

/** For all frames of the page, in the order of storing. */
const remoteImageCache = new Map<string, Blob>();
const underWay = new Map<string, Promise<Blob>>();

/** A fetch goes on when its caller loses interest, and fills the cache for the next one. */
function fetchRemoteImageCached(emailId: number, token: string): Promise<Blob> {
  const key = `${emailId}:${token}`;
  const known = remoteImageCache.get(key) ?? underWay.get(key);
  if (known) return Promise.resolve(known);
  const fetching = api.mail
    .loadRemoteImage(emailId, token)
    .then((image) => {
      remoteImageCache.set(key, image);
      const [oldest] = remoteImageCache.keys();
      if (oldest && remoteImageCache.size > CACHE_ENTRIES) remoteImageCache.delete(oldest);
      return image;
    })
    .finally(() => underWay.delete(key));
  underWay.set(key, fetching);
  return fetching;
}

export interface ImageProgress {
  status: "loading" | "ready" | "partial" | "failed";
  loaded: number;
}

interface ImageRun {
  emailId: number;
  tokens: readonly string[];
  /** The mail has more pictures than the server gave tokens for. */
  hasWithheld: boolean;
  place(token: string, address: string): void;
  report(progress: ImageProgress): void;
  /** Whether the addresses are still needed when the run ends. */
  isCopied?(): boolean;
}

/** Loads a mail's pictures through the proxy. The returned function ends the run and revokes their addresses. */
export function loadRemoteImages({ emailId, tokens, hasWithheld, place, report, isCopied }: ImageRun) {
  const waiting = [...tokens];
  const addresses: string[] = [];
  let bytes = 0;
  let isOver = false;
  const timeLimit = setTimeout(finish, TIME_LIMIT_MS);

  async function work() {
    while (!isOver && bytes < BYTE_BUDGET) {
      const token = waiting.shift();
      if (token === undefined) return;
      const image = await fetchRemoteImageCached(emailId, token).catch(() => undefined);
      if (!image || isOver || bytes + image.size > BYTE_BUDGET) continue;
      bytes += image.size;
      const address = URL.createObjectURL(image);
      addresses.push(address);
      place(token, address);
      report({ status: "loading", loaded: addresses.length });
    }
  }

  function stop() {
    isOver = true;
    clearTimeout(timeLimit);
  }

  function finish() {
    if (isOver) return;
    stop();
    const loaded = addresses.length;
    if (loaded === tokens.length && !hasWithheld) report({ status: "ready", loaded });
    else report({ status: loaded > 0 ? "partial" : "failed", loaded });
  }

  report({ status: "loading", loaded: 0 });
  Promise.all(Array.from({ length: WORKERS }, work)).then(finish);
  return () => {
    stop();
    if (!isCopied?.()) for (const address of addresses) URL.revokeObjectURL(address);
  };
}
