import { z } from "zod";
import { Refusal } from "../../core/http";
import { askJson, ContentRefused, type Provider, quoteForeign } from "../../models";
import { content, title } from "../bodies";
import { findNews } from "./findNews";
import { cutIntoPieces, piecesOf, splitIntoCards, WITHOUT_MODEL } from "./splitting";

const PIECE_LENGTH = 8000;

const INSTRUCTION = `从资料中提炼可以独立引用的知识卡片。一张卡片只表达一个结论，并带上理解它所需的条件和依据。
忠实于原文，不添加原文没有的事实；content 用 Markdown；reason 用一句话说明它为什么值得保存。
目录、页眉、广告等没有知识的部分不必提炼，此时 cards 可以为空。`;

const answer = z.object({ cards: z.array(z.object({ title, content, reason: z.string().default("") })) });

interface Extraction {
  title: string;
  text: string;
  /** What has become cards already. Nobody wants those again, least of all the ones that they threw away. */
  earlier: string[];
  /** None only where no model is set up: one that fails is no reason to split by rules. */
  provider: Provider | undefined;
  signal: AbortSignal;
  onProgress(summary: string): void;
}

const NOTHING_NEW = "没有新的内容。已经生成过的卡片（包括已入库、放弃和删除的）不会重复生成";

export async function extractCards({ title, text, earlier, provider, signal, onProgress }: Extraction) {
  const isNews = earlier.length > 0 ? await findNews(earlier) : () => true;
  if (!provider) {
    const cards = (await splitIntoCards(text, isNews)).map((card) => ({ ...card, reason: WITHOUT_MODEL }));
    const summary = cards.length > 0 ? `已生成 ${cards.length} 张卡片：${WITHOUT_MODEL}` : NOTHING_NEW;
    return { cards, summary };
  }
  const news = earlier.length > 0 ? (await piecesOf(text, isNews)).map((piece) => piece.text).join("") : text;
  const pieces = await cutIntoPieces(news, PIECE_LENGTH);
  const cards: z.output<typeof answer>["cards"] = [];
  const refused: number[] = [];
  for (const [index, piece] of pieces.entries()) {
    const place = `第 ${index + 1} / ${pieces.length} 部分`;
    onProgress(`正在提炼「${title}」的${place}`);
    const quoted = quoteForeign(`一份资料的${place}`, `标题：${title}\n\n${piece}`);
    const question = { purpose: "knowledge", instruction: INSTRUCTION, text: quoted, signal } as const;
    try {
      cards.push(...(await askJson(provider, answer, question)).cards);
    } catch (error) {
      // The rest of a book is still worth having, and this part would be refused each time.
      if (!(error instanceof ContentRefused) || pieces.length === 1) throw error;
      refused.push(index + 1);
    }
    signal.throwIfAborted();
  }
  const without =
    refused.length > 0
      ? `，共 ${pieces.length} 部分，其中第 ${refused.join("、")} 部分被模型服务的内容审核拒绝`
      : "";
  if (cards.length > 0) return { cards, summary: `已从「${title}」提炼 ${cards.length} 张卡片${without}` };
  if (refused.length > 0) throw new ContentRefused();
  if (earlier.length > 0) return { cards, summary: NOTHING_NEW };
  throw new Refusal(502, "模型没有从这份资料中提炼出卡片，请检查正文后重试");
}
