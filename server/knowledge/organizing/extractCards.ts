import { createHash } from "node:crypto";
import { z } from "zod";
import { Refusal } from "../../core/http";
import { askJson, ContentRefused, type Provider, quoteForeign } from "../../models";
import { content, title } from "../bodies";
import type { Reading, StoredCard } from "../records";
import { cutIntoPieces, piecesOf, splitIntoCards, WITHOUT_MODEL } from "./splitting";

const PIECE_LENGTH = 8000;

const INSTRUCTION = `从资料中提炼可以独立引用的知识卡片。一张卡片只表达一个结论，并带上理解它所需的条件和依据。
忠实于原文，不添加原文没有的事实；content 用 Markdown；reason 用一句话说明它为什么值得保存。
目录、页眉、广告等没有知识的部分不必提炼，此时 cards 可以为空。附有已有的卡片时，只提炼它们没有说到的内容。`;

const answer = z.object({ cards: z.array(z.object({ title, content, reason: z.string().default("") })) });
type Found = z.output<typeof answer>["cards"];

export interface EarlierReading extends Pick<Reading, "pieces"> {
  /** The cards that the user has not given up. */
  kept: StoredCard[];
  /** None was given up, so reading the same again would only repeat them. */
  isWhole: boolean;
}

interface Extraction {
  title: string;
  text: string;
  earlier: EarlierReading[];
  /** None only where no model is set up: one that fails is no reason to split by rules. */
  provider: Provider | undefined;
  signal: AbortSignal;
  onProgress(summary: string): void;
}

interface Part extends Pick<Reading, "pieces"> {
  found: Found;
  /** Earlier cards of the same pieces, which were not to be repeated. */
  kept: StoredCard[];
}

const NOTHING_NEW = "没有新的内容。等待入库和已在知识库中的卡片不会重复生成";

/** By which a piece of text is known again. */
const markOf = (piece: string) => createHash("sha256").update(piece.trim()).digest("base64url").slice(0, 16);

/** Where each text stands once they are joined. */
function placed(texts: string[]) {
  let to = 0;
  return texts.map((text) => {
    const from = to;
    to += text.length;
    return { text, from, to };
  });
}

/** Questions of the right size about all that is news, each with the pieces of which it has something. */
async function questionsOf(text: string, isNews: (piece: string) => boolean) {
  const news = (await piecesOf(text, isNews)).map((piece) => piece.text);
  const pieces = placed(news).map((piece) => ({ ...piece, mark: markOf(piece.text) }));
  return placed(await cutIntoPieces(news.join(""), PIECE_LENGTH)).map(({ text: part, from, to }) => ({
    part,
    pieces: pieces.flatMap((piece) => (piece.from < to && piece.to > from ? piece.mark : [])),
  }));
}

export async function extractCards({ title, text, earlier, provider, signal, onProgress }: Extraction) {
  const done = new Set(earlier.flatMap(({ pieces, isWhole }) => (isWhole ? pieces : [])));
  const isNews = (piece: string) => !done.has(markOf(piece));
  if (!provider) {
    const parts = (await splitIntoCards(text, isNews)).map(
      ({ pieces, ...card }): Part => ({
        pieces: pieces.map(markOf),
        found: [{ ...card, reason: WITHOUT_MODEL }],
        kept: [],
      }),
    );
    const summary = parts.length > 0 ? `已生成 ${parts.length} 张卡片：${WITHOUT_MODEL}` : NOTHING_NEW;
    return { parts, summary };
  }
  const questions = await questionsOf(text, isNews);
  const parts: Part[] = [];
  const refused: number[] = [];
  for (const [index, { part, pieces }] of questions.entries()) {
    const place = `第 ${index + 1} / ${questions.length} 部分`;
    onProgress(`正在提炼「${title}」的${place}`);
    const known = earlier.filter((each) => each.pieces.some((piece) => pieces.includes(piece)));
    const kept = [...new Set(known.flatMap((each) => each.kept))];
    const told = kept.map((card) => `# ${card.title}\n${card.content}`).join("\n\n");
    const quoted = quoteForeign(`一份资料的${place}`, `标题：${title}\n\n${part}`);
    const question = {
      purpose: "knowledge",
      instruction: INSTRUCTION,
      text: told ? `${quoted}\n\n${quoteForeign("已有的卡片", told)}` : quoted,
      signal,
    } as const;
    try {
      const { cards: found } = await askJson(provider, answer, question);
      // What gave no card is worth another try.
      if (found.length > 0) parts.push({ pieces, found, kept });
    } catch (error) {
      // The rest of a book is still worth having, and this part would be refused each time.
      if (!(error instanceof ContentRefused) || questions.length === 1) throw error;
      refused.push(index + 1);
    }
    signal.throwIfAborted();
  }
  const without =
    refused.length > 0
      ? `，共 ${questions.length} 部分，其中第 ${refused.join("、")} 部分被模型服务的内容审核拒绝`
      : "";
  const count = parts.flatMap(({ found }) => found).length;
  if (count > 0) return { parts, summary: `已从「${title}」提炼 ${count} 张卡片${without}` };
  if (refused.length > 0) throw new ContentRefused();
  if (earlier.some(({ kept }) => kept.length > 0)) return { parts, summary: NOTHING_NEW };
  throw new Refusal(502, "模型没有从这份资料中提炼出卡片，请检查正文后重试");
}
