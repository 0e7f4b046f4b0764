/*
 * Shows one knowledge card, from its text and sources to the decision about it. `useCardReview`
 * supplies a review object with the card, the open editor, the running action and the user's
 * choice, and the parts below read it and act through it. A card that isn't settled gets editing,
 * a destination, its plan and the final actions. A settled one gets its outcome and any unsaved
 * text left over from its editors.
 */
import { isSettled, type KnowledgeCard, type KnowledgeCardStatus } from "common/knowledge";
import { Check, FileText, Pencil } from "lucide-react";
import { Badge, Button, Notice, type Tone } from "@/core/ui";
import { PageLink } from "../../shared/PageLink";
import { PlainText } from "../../shared/PlainText";
import { CARD_STATUS_DETAIL_LABELS } from "../rules/labels";
import { isStale, mayApprove } from "../rules/plan";
import { Section } from "../Section";
import { usePreparation } from "../state/PreparationProvider";
import { Destination } from "./Destination";
import { LeftTexts } from "./LeftTexts";
import { PlanSection } from "./PlanSection";
import { TextsEditor } from "./TextsEditor";
import { type CardReview, useCardReview } from "./useCardReview";

/**
 * Typed over every card status, so the badge can't lack a tone.
 */
const TONES: Record<KnowledgeCardStatus, Tone> = {
  unassigned: "plain",
  preparing: "accent",
  review: "accent",
  applied: "success",
  dismissed: "plain",
  failed: "danger",
};

/**
 * The version in the label is read from the card's `source_revisions`, not from the source itself,
 * so it is the revision recorded with the card.
 */
function CitedSource({ id, review }: { id: number; review: CardReview }) {
  // Undefined when the workspace doesn't list the source. The label then falls back to the id, as
  // in `资料 #7 · v2`.
  const title = usePreparation(
    ({ workspace }) => workspace.sources.find((source) => source.id === id)?.title,
  );
  return (
    <Button
      className="max-w-full"
      icon={<FileText size={14} className="shrink-0 text-faint" />}
      onClick={() => review.openSource(id)}
    >
      <span className="truncate font-normal">
        {title ?? `资料 #${id}`} · v{review.card.source_revisions[id]}
      </span>
    </Button>
  );
}

/**
 * Meant for settled cards only: any status other than `dismissed` is reported as stored, so an
 * unsettled card shown here would get a false success notice.
 */
function Outcome({ card: { status, target_base_id, applied_page_id } }: { card: KnowledgeCard }) {
  if (status === "dismissed") return <Notice>已放弃这条卡片，原始资料保留。</Notice>;
  // Base 3 with page 9 links to `/knowledge-bases?base=3&view=knowledge&page=9`. Without a page id
  // the link ends at the view, and without a base there is no link.
  const page = applied_page_id ? `&page=${applied_page_id}` : "";
  return (
    <div className="flex flex-col items-start gap-3">
      <Notice tone="success" icon={<Check size={16} />} className="self-stretch">
        这条知识已经写入所选知识库，原始依据仍保存在知识整理中。
      </Notice>
      {target_base_id && (
        <PageLink kind="primary" to={`/knowledge-bases?base=${target_base_id}&view=knowledge${page}`}>
          查看已入库知识
        </PageLink>
      )}
    </div>
  );
}

/**
 * Dismissing needs no plan, but approval is offered only with one. It stays disabled while an
 * editor is open, so a card can't be approved past text still being edited, and whenever
 * `mayApprove` refuses the current choice. The label tells a merge from a new page by the plan's
 * mode.
 */
function FinalActions({ review }: { review: CardReview }) {
  const { card, busyWith } = review;
  return (
    <div className="flex justify-between gap-2 border-line border-t pt-4">
      <Button kind="danger" className="-ml-3" busy={busyWith === "dismiss"} onClick={review.dismiss}>
        放弃卡片
      </Button>
      {card.plan && (
        <Button
          kind="primary"
          icon={<Check size={14} />}
          busy={busyWith === "approve"}
          disabled={!!review.editor || !mayApprove(card, review.choice)}
          onClick={review.approve}
        >
          {card.plan.mode === "update" ? "确认合并并入库" : "确认新建并入库"}
        </Button>
      )}
    </div>
  );
}

export function KnowledgeCardDetail(props: { card: KnowledgeCard }) {
  const review = useCardReview(props.card);
  // From here on the card is the one the review returns, not the prop. The parts below get it from
  // the same object, so what is shown and what is acted on stay the same card.
  const { card, editor } = review;

  // Input events bubble, so one handler on the section hears every field inside it. The disabled
  // fieldset blocks all form controls within while an action runs. Keying the editor by
  // `editor.opening` mounts a new one whenever that value changes, instead of reusing old local
  // state.
  return (
    <section aria-label="知识卡片详情" onInput={review.remindOfUnsaved}>
      <fieldset disabled={review.isBusy} className="flex min-w-0 flex-col gap-5">
        <header className="flex flex-wrap items-start gap-x-4 gap-y-2">
          <div className="wrap-anywhere min-w-0 flex-[1_1_16rem]">
            <Badge tone={TONES[card.status]}>{CARD_STATUS_DETAIL_LABELS[card.status]}</Badge>
            <h2 className="mt-2 mb-1 font-semibold text-xl">{card.title}</h2>
            <p className="text-muted text-sm">{card.reason}</p>
          </div>
          {!isSettled(card) && (
            <Button icon={<Pencil size={14} />} onClick={() => review.openEditor("card")}>
              修改知识卡片
            </Button>
          )}
        </header>
        {card.error && <Notice tone="danger">{card.error}</Notice>}
        {isStale(card) && (
          <Notice tone="warning">{card.stale_reasons.join("；")}。请重新检查目标库后再确认。</Notice>
        )}
        {editor?.of === "card" ? (
          <TextsEditor key={editor.opening} of="card" review={review} />
        ) : (
          <PlainText>{card.content}</PlainText>
        )}
        <Section title="原始依据">
          <div className="flex flex-wrap gap-2">
            {card.source_ids.map((id) => (
              <CitedSource key={id} id={id} review={review} />
            ))}
          </div>
        </Section>
        {isSettled(card) ? (
          <>
            <Outcome card={card} />
            <LeftTexts of="card" card={card} />
            <LeftTexts of="plan" card={card} />
          </>
        ) : (
          <>
            <Destination review={review} />
            {card.plan && <PlanSection plan={card.plan} review={review} />}
            <FinalActions review={review} />
          </>
        )}
      </fieldset>
    </section>
  );
}
