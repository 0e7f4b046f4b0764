import { z } from "zod";
import { Refusal } from "../../core/http";
import { askJson, type Provider, quoteForeign } from "../../models";
import { content, title } from "../bodies";
import { cutIntoPieces, splitIntoCards, WITHOUT_MODEL } from "./splitting";

const PIECE_LENGTH = 8000;

const INSTRUCTION = `从资料中提炼可以独立引用的知识卡片。一张卡片只表达一个结论，并带上理解它所需的条件和依据。
忠实于原文，不添加原文没有的事实；content 用 Markdown；reason 用一句话说明它为什么值得保存。
目录、页眉、广告等没有知识的部分不必提炼，此时 cards 可以为空。`;

const answer = z.object({ cards: z.array(z.object({ title, content, reason: z.string().default("") })) });

interface Extraction {
  title: string;
  text: string;
  /** None only where no model is set up: one that fails is no reason to split by rules. */
  provider: Provider | undefined;
  signal: AbortSignal;
  onProgress(summary: string): void;
}

export async function extractCards({ title, text, provider, signal, onProgress }: Extraction) {
  if (!provider) {
    const cards = (await splitIntoCards(text)).map((card) => ({ ...card, reason: WITHOUT_MODEL }));
    return { cards, summary: `已生成 ${cards.length} 张卡片：${WITHOUT_MODEL}` };
  }
  const pieces = await cutIntoPieces(text, PIECE_LENGTH);
  const cards: z.output<typeof answer>["cards"] = [];
  for (const [index, piece] of pieces.entries()) {
    const place = `第 ${index + 1} / ${pieces.length} 部分`;
    onProgress(`正在提炼「${title}」的${place}`);
    const quoted = quoteForeign(`一份资料的${place}`, `标题：${title}\n\n${piece}`);
    const question = { purpose: "knowledge", instruction: INSTRUCTION, text: quoted, signal } as const;
    cards.push(...(await askJson(provider, answer, question)).cards);
    signal.throwIfAborted();
  }
  if (cards.length === 0) throw new Refusal(502, "模型没有从这份资料中提炼出卡片，请检查正文后重试");
  return { cards, summary: `已从「${title}」提炼 ${cards.length} 张卡片` };
}
