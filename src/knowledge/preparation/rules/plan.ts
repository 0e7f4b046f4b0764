import type { KnowledgeCard, KnowledgeInsertionPlan } from "common/knowledge";

/** How the user wants a card to enter its base, until that is sent with a new check. */
export type PlanChoice = Pick<KnowledgeInsertionPlan, "mode" | "page_id">;

export const choiceOf = ({ plan }: KnowledgeCard): PlanChoice => ({
  mode: plan?.mode ?? "create",
  page_id: plan?.page_id ?? null,
});

export const isChoiceChanged = ({ plan }: KnowledgeCard, { mode, page_id }: PlanChoice) =>
  !!plan && (mode !== plan.mode || (mode === "update" && page_id !== plan.page_id));

export const isStale = (card: KnowledgeCard) => card.stale_reasons.length > 0;

/** Only a current plan, made for the card's base and for what is chosen on screen. */
export const mayApprove = (card: KnowledgeCard, choice: PlanChoice) =>
  card.status === "review" &&
  card.plan?.target_base_id === card.target_base_id &&
  !isStale(card) &&
  !isChoiceChanged(card, choice);
