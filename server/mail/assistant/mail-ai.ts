/*
 * Asks the configured model to assess, answer or translate one message. Each call first takes the
 * provider from the gateway; without one, assessment and draft fall back to scripts, the automatic
 * reply is undefined and translation refuses. The instruction and the mail travel apart, the mail
 * as quoted foreign text, and bodies are cut to a length before they go. The caller's abort signal
 * accompanies each request to the model.
 */
import { MAIL_CATEGORY_KEYS, type TranslationTarget } from "common/mail";
import { cutText } from "common/text";
import { z } from "zod";
import type { Backend } from "../../core/backend";
import { Refusal } from "../../core/http";
import { askJson, askText, createGateway, type Provider, quoteForeign } from "../../models";
import { mailEngine } from "../engine";
import { formatAddress } from "../mime/addresses";
import type { Message } from "../records";
import { isAiOff } from "./ai-vetoes";
import { type Assessment, scriptedAssessment, scriptedReply, type Tone } from "./script";

const ANSWERED_LENGTH = 8000;
const TRANSLATED_LENGTH = 12_000;

const TONES: Record<Tone, string> = {
  professional: "专业、正式",
  friendly: "友好、亲切",
  brief: "简洁、直接",
  detailed: "详细、完整，逐项回应",
};
const LANGUAGES = { "zh-CN": "简体中文", en: "英文", ja: "日文", ko: "韩文", fr: "法文" };

const ASSESS = `你在整理用户的收件箱。根据发件人、主题和正文开头给出：
summary：一句不超过 50 字的中文摘要，不添加邮件里没有的信息；
category：work 工作、personal 个人、ad 推广、notification 通知、finance 财务、social 社交；
priority：1 到 5 的整数，4 及以上只给需要用户尽快处理的邮件。`;
const REPLY = "替用户回复一封邮件。使用来信的语言，只输出纯文本的正文，不写主题，不编造事实、时间或承诺。";
const UNREAD_REPLY = `${REPLY}这是一封自动回复，用户发出前不会看到：只礼貌地确认收到，不答应任何要求，不写链接。`;

/**
 * A priority of 6 or a blank summary does not fit. The 50 signs that the instruction asks for are
 * not enforced here.
 */
const assessment = z.object({
  summary: z.string().trim().min(1),
  category: z.enum(MAIL_CATEGORY_KEYS),
  priority: z.int().min(1).max(5),
});

const quoted = (message: Message, text: string) =>
  quoteForeign("一封邮件", `发件人：${formatAddress(message.from)}\n主题：${message.subject}\n\n${text}`);

/** A word of Chinese takes about two signs; Japanese shares them, and is told by its kana. */
function isChinese(text: string) {
  // The letters in a link would otherwise count as foreign words.
  const prose = text.replace(/https?:\/\/\S+/g, "");
  const count = (signs: RegExp) => prose.match(signs)?.length ?? 0;
  const han = count(/\p{sc=Han}/gu);
  // The last pattern matches whole runs of letters that are not Han, so it counts words. "请查看
  // Python 文档" has 5 Han signs, no kana and 1 such word: 5 > 0 and 5 >= 1, so it is Chinese. With
  // a single kana sign, 5 > 5 would fail. Text without Han fails at once.
  return han > count(/[\p{sc=Hiragana}\p{sc=Katakana}]/gu) * 5 && han >= count(/[^\P{L}\p{sc=Han}]+/gu);
}

/** What the model is asked about one message. It gets no tools, and the mail only as a quotation. */
export function createMailAI(backend: Backend) {
  const gateway = createGateway(backend);
  const { messages } = mailEngine(backend);

  const textOf = async ({ owner, id }: Message) => (await messages.read(owner, id)).text;

  async function answer(provider: Provider, message: Message, instruction: string, signal: AbortSignal) {
    // Cut before quoting, so the limit applies to the body and the sender and subject lines always
    // fit.
    const text = quoted(message, cutText(await textOf(message), ANSWERED_LENGTH));
    return askText(provider, { purpose: "mail-text", instruction, text, signal });
  }

  return {
    // A provider can exist without being ready, so its presence alone is not enough.
    isConfigured: () => gateway.provider()?.ready ?? false,

    /** The body stays here: the user was promised that. */
    async assess(message: Message, signal: AbortSignal): Promise<Assessment> {
      const provider = gateway.provider();
      if (!provider) return scriptedAssessment(message);
      const text = quoted(message, message.snippet);
      const found = await askJson(provider, assessment, {
        purpose: "mail-background",
        instruction: ASSESS,
        text,
        signal,
      });
      // Line breaks, tabs and control signs from the model shrink to single spaces, which keeps
      // the summary on one line.
      return { ...found, summary: cutText(found.summary.replace(/[\s\p{Cc}]+/gu, " "), 200) };
    },

    async draftReply(message: Message, tone: Tone, signal: AbortSignal) {
      const provider = gateway.provider();
      return provider
        ? answer(provider, message, `${REPLY}语气：${TONES[tone]}。`, signal)
        : scriptedReply(message, tone);
    },

    /** None without a model: the script writes nothing that leaves unread. */
    async automaticReply(message: Message, signal: AbortSignal) {
      // When `isAiOff` holds for the owner, the provider counts as missing and the result is
      // undefined.
      const provider = isAiOff(backend, message.owner) ? undefined : gateway.provider();
      return provider && answer(provider, message, UNREAD_REPLY, signal);
    },

    async translate(message: Message, target: TranslationTarget, signal: AbortSignal) {
      const provider = gateway.provider();
      if (!provider) throw new Refusal(503, "翻译需要 AI 模型，请联系管理员在管理后台配置");
      // A mail with an empty body has its subject translated instead.
      const whole = (await textOf(message)) || message.subject;
      if (!whole) throw new Refusal(400, "这封邮件没有可以翻译的文字");
      const text = cutText(whole, TRANSLATED_LENGTH);
      // Under "auto", Chinese goes into English and everything else into Simplified Chinese. The
      // cut text decides, not the whole mail.
      const language = LANGUAGES[target !== "auto" ? target : isChinese(text) ? "en" : "zh-CN"];
      const translation = await askText(provider, {
        purpose: "mail-text",
        instruction: `把邮件正文翻译成${language}。保留分段、人名、数字和链接，只输出译文。`,
        text: quoteForeign("一封邮件的正文", text),
        signal,
      });
      // Equal strings mean nothing was cut; otherwise the reader learns how much was translated.
      return text === whole ? translation : `${translation}\n\n（邮件较长，只翻译了前 ${text.length} 字）`;
    },
  };
}
