import type { KnowledgeInsertionPlan } from "common/knowledge";
import { Button, Field, Notice, Select } from "@/core/ui";
import { PlainText } from "../../shared/PlainText";
import { PLAN_MODE_LABELS } from "../rules/labels";
import { isChoiceChanged, isStale, type PlanChoice } from "../rules/plan";
import { Section } from "../Section";
import { TextsEditor } from "./TextsEditor";
import type { CardReview } from "./useCardReview";

function Choice({ review }: { review: CardReview }) {
  const { card, choice, choose } = review;
  const isChanged = isChoiceChanged(card, choice);
  const isMerge = choice.mode === "update";
  return (
    <>
      <fieldset disabled={!!review.editor} className="flex min-w-0 flex-wrap items-end gap-2">
        <Field label="入库方式" className="w-40 max-md:w-full">
          {(ids) => (
            <Select
              {...ids}
              value={choice.mode}
              onChange={({ target }) => choose({ ...choice, mode: target.value as PlanChoice["mode"] })}
            >
              <option value="create">{PLAN_MODE_LABELS.create}</option>
              <option value="update">{PLAN_MODE_LABELS.update}</option>
            </Select>
          )}
        </Field>
        {isMerge && (
          <Field label="合并到" className="min-w-0 flex-[1_1_12rem]">
            {(ids) => (
              <Select
                {...ids}
                aria-label="合并目标知识"
                value={choice.page_id ?? ""}
                onChange={({ target }) => choose({ ...choice, page_id: Number(target.value) || null })}
              >
                <option value="">请选择已有知识</option>
                {card.related_pages.map(({ id, title }) => (
                  <option key={id} value={id}>
                    {title}
                  </option>
                ))}
              </Select>
            )}
          </Field>
        )}
        {(isChanged || isStale(card)) && (
          <Button
            kind="primary"
            busy={review.busyWith === "check"}
            disabled={isMerge && !choice.page_id}
            onClick={() => review.check(choice)}
          >
            重新检查入库方案
          </Button>
        )}
      </fieldset>
      {isChanged && (
        <Notice tone="warning">入库方式或合并目标已变化，请重新检查；下面仍是上一次生成的方案。</Notice>
      )}
    </>
  );
}

/** What approval will write into the base. */
export function PlanSection({ plan, review }: { plan: KnowledgeInsertionPlan; review: CardReview }) {
  const { editor } = review;
  const edit = (
    <Button size="sm" disabled={!!editor} onClick={() => review.openEditor("plan")}>
      修改最终内容
    </Button>
  );
  return (
    <Section title={`入库方案：${PLAN_MODE_LABELS[plan.mode]}`} note={plan.reason} actions={edit}>
      <Choice review={review} />
      {plan.original_content && (
        <details>
          <summary className="w-fit rounded-sm text-muted text-sm hover:text-ink max-md:py-3">
            修改前的完整知识正文
          </summary>
          <PlainText className="mt-2 rounded-lg border border-line px-4 py-3 text-muted">
            {plan.original_content}
          </PlainText>
        </details>
      )}
      {editor?.of === "plan" ? (
        <TextsEditor key={editor.opening} of="plan" review={review} />
      ) : (
        <article className="wrap-anywhere rounded-lg bg-panel px-4 py-3">
          <h4 className="font-semibold text-lg">{plan.title}</h4>
          <p className="mb-2 text-muted text-xs">目录：{plan.folder || "未分类"}</p>
          <PlainText>{plan.content}</PlainText>
        </article>
      )}
    </Section>
  );
}
