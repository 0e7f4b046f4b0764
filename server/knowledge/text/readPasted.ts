import { KNOWLEDGE_LIMITS, type ParsedMaterial } from "common/knowledge";
import { cutText } from "common/text";
import { wordsOf } from "common/typed-markup";
import { decodePage } from "../../core/decodeText";
import { downloadPage } from "../../core/downloadPage";
import { Refusal } from "../../core/http";
import { titleFrom } from "../organizing/splitting";
import { readApart } from "./readApart";
import { usable } from "./readFile";
import { SHORTEST_ARTICLE, Unreadable } from "./reading";

const LINK = /https?:\/\/[^\s<>"\u3000-\u303f\uff01-\uff60“”‘’…]{1,4000}/gi;

/** An address as browsers show it: "www.a.cn", "mp.weixin.qq.com/s/…". "package.json/tsconfig.json两个文件" is text. */
const LONE_ADDRESS = /^(?:www\.[\w-]+\.|(?:[\w-]+\.)+[a-z]{2,}(?::\d+)?\/)[!-~]+$/i;

function firstLink(text: string) {
  const links = (text.match(LINK) ?? []).map((link) =>
    // The sentence's own signs; a bracket that the link has opened belongs to it.
    link.replace(link.includes("(") ? /[.,;:!?']{1,5}$/ : /[.,;:!?')\]]{1,5}$/, ""),
  );
  return links.find((link) => URL.canParse(link));
}

async function readLink(user: number, link: string, signal: AbortSignal) {
  const { bytes, type } = await downloadPage(new URL(link), { megabytes: 5, seconds: 20, signal });
  const text = decodePage(bytes, type);
  return usable(
    type.includes("html") ? await readApart(user, "html", Buffer.from(text), { seconds: 10 }) : { text },
  );
}

/** What apps and people write around a link that they share, without blanks. A longer text is meant itself. */
const MOST_SHARED = 200;

/** The page behind a link or a shared text. Anything else is the material itself, whatever links it has. */
export async function readPasted(user: number, typed: string, signal: AbortSignal): Promise<ParsedMaterial> {
  const input = typed.trim().replace(LONE_ADDRESS, "https://$&");
  const words = input.replace(LINK, "");
  const link = words.replace(/\s/g, "").length > MOST_SHARED ? undefined : firstLink(input);
  const isBare = !/[\p{L}\p{N}]/u.test(words);
  const source_title = link && isBare ? new URL(link).hostname : titleFrom(wordsOf(input).replace(LINK, ""));
  const pasted = { source_title, source_content: typed.trim(), source_url: link ?? "" };
  if (!link) return pasted;
  try {
    const { title, text } = await readLink(user, link, signal);
    return {
      source_title: cutText(title || titleFrom(text), KNOWLEDGE_LIMITS.title),
      source_content: text,
      source_url: link,
      warning:
        text.length < SHORTEST_ARTICLE ? "网页文字很少，可能需要登录或验证。可从浏览器复制正文。" : undefined,
    };
  } catch (error) {
    const isRefused = error instanceof Refusal && (error.status === 502 || !isBare);
    if (!(error instanceof Unreadable || isRefused)) throw error;
    return { ...pasted, warning: `未能提取网页正文：${error.message}。已保留粘贴的内容。` };
  }
}
