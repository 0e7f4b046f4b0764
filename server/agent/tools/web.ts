import { z } from "zod";
import { AGENT_CONNECTORS, fieldsOf, toolRow } from "../../agent-tools";
import { Refusal } from "../../core/http";
import { fetchPublic } from "../../core/outbound";
import { pageText } from "./page-text";

const MOST_REDIRECTS = 3;
const MOST_BYTES = 2 * 2 ** 20;
const TIME_LIMIT_MS = 15_000;

const parsed = (text: string, base?: URL) =>
  URL.canParse(text, base?.href) ? new URL(text, base) : undefined;

/** Where an address ends in a sentence is a guess, so each way to end it counts. All are the user's own words. */
const addressesIn = (text: string) =>
  [/https?:\/\/[^\s<>"，。；！？、（）「」“”]+/gi, /https?:\/\/[!#-;=?-~]+/gi]
    .flatMap((pattern) => text.match(pattern) ?? [])
    .flatMap((address) => [address, address.replace(/[.,;:!?)\]']{1,5}$/, "")])
    .flatMap((address) => parsed(address)?.href ?? []);

async function download(first: URL, signal: AbortSignal): Promise<string> {
  let address: URL | undefined = first;
  for (let redirects = 0; address && redirects <= MOST_REDIRECTS; redirects++) {
    const response = await fetchPublic(address, { signal });
    const type = response.headers.get("Content-Type")?.toLowerCase() ?? "";
    if (response.ok && /^text\/|html|json|xml/.test(type)) {
      const pieces: Uint8Array[] = [];
      let size = 0;
      for await (const piece of response.body ?? []) {
        size += piece.length;
        if (size > MOST_BYTES) throw new Refusal(502, "网页超过 2 MB，没有读取");
        pieces.push(piece);
      }
      return pageText(Buffer.concat(pieces), type);
    }
    await response.body?.cancel();
    if (response.ok) throw new Refusal(502, "这个地址不是文字网页，无法读取");
    const location = response.status < 400 && response.headers.get("Location");
    if (!location) throw new Refusal(502, `网页无法打开（状态 ${response.status}）`);
    address = parsed(location, address);
  }
  throw new Refusal(502, "网页的跳转过多或有误，没有读取");
}

export const WEB_ROWS = [
  AGENT_CONNECTORS.row({
    id: "connector.web",
    label: "联网连接器",
    scopes: ["web.read"],
    readiness: () => ({ state: "ready", message: "可读取你在消息中提供的公开网页链接" }),
  }),
  toolRow({
    name: "read_web_page",
    label: "读取网页",
    description: "读取一个公开网页的文字。只能打开用户在消息里亲自给出的链接，须一字不差。",
    input: z.object({ url: z.string().max(4000) }),
    risk: "read",
    connector: { id: "connector.web", scope: "web.read" },
    prepare({ requests }, { url }) {
      const address = parsed(url);
      // An address that the model made up could carry the user's data out.
      if (!address || !requests.flatMap(addressesIn).includes(address.href)) {
        throw new Refusal(403, "只能打开你在消息中给出的链接");
      }
      return {
        target: address.host,
        fields: fieldsOf({ 网址: address.href }),
        async runOutside(signal) {
          const timeLimit = AbortSignal.timeout(TIME_LIMIT_MS);
          const text = await download(address, AbortSignal.any([signal, timeLimit])).catch((error) => {
            if (error instanceof Refusal) throw error;
            throw new Refusal(502, timeLimit.aborted ? "网页响应太慢，没有读取" : "无法连接到这个网页");
          });
          return { summary: `已读取网页，共 ${text.length} 字`, text, isForeign: true };
        },
      };
    },
  }),
];
