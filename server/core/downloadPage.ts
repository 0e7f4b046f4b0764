import { Refusal } from "./http";
import { bytesWithin, fetchPublic, followPublic } from "./outbound";

/** Many sites refuse a program that gives only its library's name, and some send a riddle to one that claims to be a browser. */
const HEADERS = { "User-Agent": "Quorvane/1" };
/** Short links and those of publishers lead over several addresses. */
const MOST_REDIRECTS = 10;

interface Bounds {
  /** Unpacked. */
  megabytes: number;
  seconds: number;
  signal: AbortSignal;
}

async function follow(address: URL, megabytes: number, signal: AbortSignal) {
  const response = await followPublic(address, { signal, headers: HEADERS }, fetchPublic, MOST_REDIRECTS);
  if (!response) throw new Refusal(502, "网页的跳转过多或有误，没有读取");
  const type = response.headers.get("Content-Type")?.toLowerCase() ?? "";
  if (!response.ok || !/^text\/|html|json|[/+]xml/.test(type)) {
    await response.body?.cancel();
    if (response.ok) throw new Refusal(502, "这个地址不是文字网页，无法读取");
    throw new Refusal(502, `网页无法打开（状态 ${response.status}）`);
  }
  const bytes = await bytesWithin(response, megabytes);
  if (!bytes) throw new Refusal(502, `网页超过 ${megabytes} MB，没有读取`);
  return { bytes, type };
}

/** A public page of text, each redirect checked again. Refuses an address with 400, and a page that fails with 502. */
export async function downloadPage(address: URL, { megabytes, seconds, signal }: Bounds) {
  const timeLimit = AbortSignal.timeout(seconds * 1000);
  try {
    return await follow(address, megabytes, AbortSignal.any([signal, timeLimit]));
  } catch (error) {
    if (error instanceof Refusal) throw error;
    throw new Refusal(502, timeLimit.aborted ? "网页响应太慢，没有读取" : "无法连接到这个网页");
  }
}
