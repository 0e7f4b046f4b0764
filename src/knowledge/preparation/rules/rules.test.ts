import type {
  KnowledgeCard,
  KnowledgeSourceRow,
  PreparationJob,
  PreparationWorkspace,
} from "common/knowledge";
import { expect, test } from "vitest";
import { importedPlaceAt, mergeTargetAt, placeAt, placeOfJob, queryOf, reviewedSourceAt } from "./address";
import { withFound } from "./capture";
import { cardLine } from "./labels";
import { mayApprove, type PlanChoice } from "./plan";
import { isAtWork, matchingEntries, sortIntoLists } from "./stages";

const TRASHED = { deleted_at: "2026-03-01" };
const source = (id: number, more = {}) =>
  ({ id, title: `资料${id}`, original_name: "", ...more }) as KnowledgeSourceRow;
const card = (id: number, more: object) =>
  ({ id, title: `卡片${id}`, stale_reasons: [], ...more }) as unknown as KnowledgeCard;
const job = (id: number, status: string, more = {}) =>
  ({ id, status, source_ids: [], ...more }) as unknown as PreparationJob;

const workspace: PreparationWorkspace = {
  sources: [
    source(2, { collection_item_id: 7, original_name: "Report.PDF" }),
    source(1, { collection_item_id: 8 }),
    source(3, TRASHED),
  ],
  candidates: [
    card(11, { status: "failed", content: "灰度发布" }),
    card(12, { status: "applied" }),
    card(13, { status: "dismissed" }),
    card(14, { status: "preparing", ...TRASHED }),
  ],
  jobs: [job(21, "failed", { error: "模型超时" }), job(22, "cancelled"), job(23, "running", TRASHED)],
  imports: [
    { kind: "collection", legacy_id: "7", entity_id: 1 },
    { kind: "source", legacy_id: "7", entity_id: 2 },
    { kind: "operation", legacy_id: "30:1", entity_id: 12 },
    { kind: "operation", legacy_id: "3:1", entity_id: 11 },
  ],
};

test.each([
  ["inbox", "", [2, 1]],
  ["organizing", "", [21]],
  ["pending", "", [11]],
  ["history", "", [12, 13, 22]],
  ["trash", "", [3, 14, 23]],
  ["inbox", "report.pdf", [2]],
  ["pending", "灰度", [11]],
  ["organizing", "超时", [21]],
  ["history", "已取消", [22]],
] as const)("%s searched for %j lists %j", (list, search, ids) => {
  expect(matchingEntries(sortIntoLists(workspace)[list], search).map(({ id }) => id)).toEqual(ids);
});

test("failed and trashed work is not waited for", () => {
  expect(isAtWork(workspace)).toBe(false);
  expect(isAtWork({ ...workspace, jobs: [job(24, "queued")] })).toBe(true);
});

test.each([
  ["unassigned", null, "未选择知识库"],
  ["dismissed", null, "已放弃 · 未选择知识库"],
  ["review", 5, "待确认入库 · 产品"],
  ["review", 6, "待确认入库 · 所选知识库"],
])("a card that is %s in base %j reads %s", (status, target_base_id, line) => {
  expect(cardLine(card(1, { status, target_base_id }), [{ id: 5, name: "产品" }])).toBe(line);
});

test.each([
  ["view=inbox&candidate=5&source=2", { stage: "pending", cardId: 5 }],
  ["view=history&candidate=5", { stage: "history", cardId: 5 }],
  ["view=nowhere&source=2", { stage: "organizing", sourceId: 2 }],
  ["view=inbox&candidate=0&source=x", { stage: "inbox" }],
])("%s shows %j", (query, place) => expect(placeAt(query, "organizing")).toEqual(place));

test.each([
  ["item=7", { stage: "inbox", sourceId: 1 }],
  ["item=8", { stage: "inbox", sourceId: 1 }],
  ["item=9&legacy_source=7", undefined],
  ["item=0&legacy_source=7", { stage: "inbox", sourceId: 2 }],
  ["legacy_job=3", { stage: "pending", cardId: 11 }],
  ["legacy_job=4", undefined],
])("the foreign id in %s leads to %j", (query, place) =>
  expect(importedPlaceAt(query, workspace)).toEqual(place),
);

test.each([
  [{ candidate_id: 11 }, { stage: "pending", cardId: 11 }],
  [{ candidate_id: 12 }, { stage: "history", cardId: 12 }],
  [
    { candidate_id: 14, source_ids: [2, 1] },
    { stage: "inbox", sourceId: 2 },
  ],
  [{ candidate_id: null }, undefined],
])("a job with %j opens %j", (fields, place) =>
  expect(placeOfJob(job(1, "completed", fields), workspace)).toEqual(place),
);

test("a review goes along from the reminder's source to the cards of that source alone", () => {
  const reminder = "source=2&base=5&target_page=9&view=inbox&legacy_base=5";
  const otherSource = queryOf({ stage: "inbox", sourceId: 1 }, reminder, reviewedSourceAt(reminder));
  const query = queryOf({ stage: "pending", cardId: 11 }, otherSource, reviewedSourceAt(otherSource));
  expect(query).toBe("view=pending&candidate=11&target_page=9&base=5&review_source=2");
  expect(mergeTargetAt(query, [1, 2])).toEqual({ baseId: 5, pageId: 9 });
  expect(mergeTargetAt(query, [1])).toBeUndefined();
  expect(queryOf({ stage: "history" }, "source=2&base=5", 2)).toBe("view=history");
});

const MERGE: PlanChoice = { mode: "update", page_id: 9 };
test.each<[string, object, PlanChoice, boolean]>([
  ["as it was made", {}, MERGE, true],
  ["with another mode chosen", {}, { mode: "create", page_id: 9 }, false],
  ["with another page chosen", {}, { mode: "update", page_id: 8 }, false],
  [
    "for a new page, after a merge page was tried",
    { plan: { mode: "create", page_id: null, target_base_id: 5 } },
    { mode: "create", page_id: 8 },
    true,
  ],
  ["that is stale", { stale_reasons: ["来源已更新"] }, MERGE, false],
  ["made for another base", { target_base_id: 6 }, MERGE, false],
  ["of a failed card", { status: "failed" }, MERGE, false],
])("approval of a plan %s", (_, more, choice, isAllowed) => {
  const planned = card(1, {
    status: "review",
    target_base_id: 5,
    plan: { ...MERGE, target_base_id: 5 },
    ...more,
  });
  expect(mayApprove(planned, choice)).toBe(isAllowed);
});

const texts = (title: string, link: string, content: string) => ({ pasted: "", title, link, content });

test.each([
  ["nothing", texts("", " ", ""), texts("网页", "https://b.cn", "网页正文")],
  [
    "an earlier reading",
    texts("旧网页", "https://a.cn", "旧正文"),
    texts("网页", "https://b.cn", "网页正文"),
  ],
  [
    "what was typed",
    texts("我的", "https://c.cn", "想法"),
    texts("我的", "https://c.cn", "想法\n\n网页正文"),
  ],
  ["the same text", texts("", "", "改过的网页正文"), texts("网页", "https://b.cn", "改过的网页正文")],
])("what is found in a link comes over %s", (_, form, expected) => {
  const before = texts("旧网页", "https://a.cn", "旧正文");
  expect(withFound(form, before, texts("网页", "https://b.cn", "网页正文"))).toEqual(expected);
});
