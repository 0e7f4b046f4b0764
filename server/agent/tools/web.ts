import { parseUrl } from "common/parseUrl";
import { z } from "zod";
import { AGENT_CONNECTORS, fieldsOf, toolRow } from "../../agent-tools";
import { downloadPage } from "../../core/downloadPage";
import { Refusal } from "../../core/http";
import { pageText } from "./page-text";

/** Where an address ends in a sentence is a guess, so each way to end it counts. All are the user's own words. */
const addressesIn = (text: string) =>
  [/https?:\/\/[^\s<>"，。；！？、（）「」“”]+/gi, /https?:\/\/[!#-;=?-~]+/gi]
    .flatMap((pattern) => text.match(pattern) ?? [])
    .flatMap((address) => [address, address.replace(/[.,;:!?)\]']{1,5}$/, "")])
    .flatMap((address) => parseUrl(address)?.href ?? []);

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
      const address = parseUrl(url);
      // An address that the model made up could carry the user's data out.
      if (!address || !requests.flatMap(addressesIn).includes(address.href)) {
        throw new Refusal(403, "只能打开你在消息中给出的链接");
      }
      return {
        target: address.host,
        fields: fieldsOf({ 网址: address.href }),
        async runOutside(signal) {
          const { bytes, type } = await downloadPage(address, { megabytes: 2, seconds: 15, signal });
          const text = pageText(bytes, type);
          return { summary: `已读取网页，共 ${text.length} 字`, text, isForeign: true };
        },
      };
    },
  }),
];
