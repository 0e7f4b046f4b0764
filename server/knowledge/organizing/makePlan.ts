/*
 * Works out how one card would enter a base, as a new page or merged into an existing one, and
 * returns that as a plan without storing it. With a provider a model proposes title, folder and
 * text; without one, plain rules do. Both ways yield a proposal whose optional page alone decides
 * between "update" and "create", and makePlan adds the ids, the tidied folder and the page's
 * former text.
 */
import type { KnowledgeInsertionPlan } from "common/knowledge";
import { normaliseFolder } from "common/knowledge-bases";
import { z } from "zod";
import { Refusal } from "../../core/http";
import { askJson, type Provider, quoteForeign } from "../../models";
import { content, folder, title } from "../bodies";
import type { CheckOrder, StoredBase } from "../records";
import { WITHOUT_MODEL } from "./splitting";
import { isSameTitle } from "./words";

interface OfferedPage {
  id: number;
  title: string;
  folder: string;
  content: string;
}

interface Check {
  card: { title: string; content: string };
  base: StoredBase;
  folders: string[];
  mode: CheckOrder["mode"];
  /** Nearest first, each with its whole text. For a chosen merge, that page alone. */
  pages: OfferedPage[];
  provider: Provider | undefined;
  signal: AbortSignal;
}

type Proposal = Pick<KnowledgeInsertionPlan, "title" | "folder" | "content" | "reason"> & {
  page?: OfferedPage;
};

/** A merge replaces the page, so a model gets a page whole or not at all. */
const OFFERED_LENGTH = 24_000;

const INSTRUCTION = `判断一张知识卡片应当怎样写入知识库，并给出最终写入的标题、目录和 Markdown 正文。
mode 为 create 表示新建知识页；为 update 表示合并到给出的某一篇已有知识，page_id 是它的 id。
合并时 content 是合并后的完整正文，须保留原有的全部结论、链接和图片。不添加卡片和已有知识都没有的事实。
folder 最多两级，用 / 分隔，优先沿用已有目录，也可以为空。reason 用一句话说明理由。`;

const CHOICES: Record<Check["mode"], string> = {
  auto: "只有已有知识与卡片讲的是同一个结论时才合并，否则新建。",
  create: "用户已决定新建：mode 必须是 create。",
  update: "用户已决定合并到给出的这一篇：mode 必须是 update。",
};

/**
 * A new page has no page_id, hence nullish. Folder and reason may be left out and become empty
 * text.
 */
const answer = z.object({
  mode: z.enum(["create", "update"]),
  page_id: z.int().nullish(),
  title,
  folder: folder.default(""),
  content,
  reason: z.string().default(""),
});

function proposeByRules({ card, mode, pages: [nearest] }: Check): Proposal {
  // Only the first page is considered. In "auto" it must have the same title as the card; a chosen
  // merge skips that test.
  const merges =
    nearest && (mode === "update" || (mode === "auto" && isSameTitle(nearest.title, card.title)));
  if (!merges) {
    const why = mode === "auto" ? "库中没有同名知识，新建一页" : "按你的选择新建一页";
    return { title: card.title, content: card.content, folder: "", reason: `${why}。${WITHOUT_MODEL}` };
  }
  const why = mode === "auto" ? "库中已有同名知识" : "按你的选择合并";
  // The page keeps its title and folder, and the card goes below under its own heading: "A" with
  // card "B" and text "c" becomes "A", "## B", "c", parted by blank lines. An empty page adds no
  // leading blank.
  return {
    page: nearest,
    title: nearest.title,
    folder: nearest.folder,
    content: [nearest.content.trimEnd(), `## ${card.title}`, card.content].filter(Boolean).join("\n\n"),
    reason: `${why}，卡片接在原有正文之后。${WITHOUT_MODEL}`,
  };
}

/**
 * Takes pages in order while they fit and skips one that does not, without stopping there: lengths
 * of 20,000, 10,000 and 3,000 give the first and the third.
 */
function fitting(pages: OfferedPage[]) {
  let room = OFFERED_LENGTH;
  return pages.filter(({ content }) => {
    const fits = content.length <= room;
    if (fits) room -= content.length;
    return fits;
  });
}

async function proposeByModel(provider: Provider, check: Check): Promise<Proposal> {
  const { card, base, folders, mode, signal } = check;
  // A page the user chose is offered whatever its length, since dropping it would leave nothing to
  // merge into.
  const pages = mode === "update" ? check.pages : fitting(check.pages);
  const text = [
    `知识库：${base.name}\n目标：${base.description || "无"}\n整理策略：${base.rules || "无"}`,
    quoteForeign("知识卡片", JSON.stringify({ title: card.title, content: card.content })),
    quoteForeign("库中已有的目录和最相近的知识", JSON.stringify({ folders, pages })),
  ].join("\n\n");
  const instruction = `${INSTRUCTION}\n${CHOICES[mode]}`;
  const proposed = await askJson(provider, answer, { purpose: "knowledge", instruction, text, signal });
  // The instruction only asks for the chosen mode, so the answer is checked against it.
  if (mode !== "auto" && proposed.mode !== mode)
    throw new Refusal(502, "模型没有按所选的入库方式生成方案，请重试");
  if (proposed.mode === "create") return proposed;
  // Looked up among the offered pages alone. An id of a page that was left out for its length is
  // refused too, because the model never saw the text it would replace.
  const page = pages.find(({ id }) => id === proposed.page_id);
  if (!page) throw new Refusal(502, "模型选择了候选范围之外的知识页，请重试");
  // An empty folder means no change here, so a merge leaves the page where it was.
  return { ...proposed, page, folder: proposed.folder || page.folder };
}

export async function makePlan(check: Check): Promise<KnowledgeInsertionPlan> {
  const { page, ...proposal } = check.provider
    ? await proposeByModel(check.provider, check)
    : proposeByRules(check);
  // The spread comes first so that the model's own mode and page_id give way to those taken from
  // the page.
  return {
    ...proposal,
    mode: page ? "update" : "create",
    page_id: page?.id ?? null,
    folder: normaliseFolder(proposal.folder),
    original_content: page?.content ?? "",
    target_base_id: check.base.id,
  };
}
