/*
 * Lets the user pick the base a card goes to, create one on the spot, and start the check that
 * leads to a plan. Changes go through `review`, the object the other parts of the card detail also
 * use. Which buttons appear follows from the card's base, plan and status: the base comes first,
 * since its check isn't offered without one.
 */
import { KNOWLEDGE_LIMITS } from "common/knowledge";
import { Plus } from "lucide-react";
import type { FormEvent } from "react";
import { Button, Field, Notice, Select, Spinner, TextInput, useFocusBack } from "@/core/ui";
import { mergeTargetAt } from "../rules/address";
import { Section } from "../Section";
import { usePreparation } from "../state/PreparationProvider";
import type { CardReview } from "./useCardReview";

/**
 * Keeps no state: the name lives in `review`, and `Destination` mounts the form only while that
 * name is defined.
 */
function NewBaseForm({ name, review }: { name: string; review: CardReview }) {
  useFocusBack();
  function submit(event: FormEvent) {
    event.preventDefault();
    // `required` would accept a name of three spaces. The trimmed test on the button stops it, for
    // Enter as well, since browsers don't submit a form implicitly while its default button is
    // disabled.
    review.createBase(name.trim());
  }
  return (
    <form className="flex items-end gap-2" onSubmit={submit}>
      <Field label="新知识库名称" className="min-w-0 flex-1">
        {(ids) => (
          <TextInput
            {...ids}
            required
            autoFocus
            maxLength={KNOWLEDGE_LIMITS.folder}
            value={name}
            onChange={({ target }) => review.setNewBaseName(target.value)}
          />
        )}
      </Field>
      <Button type="submit" busy={review.busyWith === "base"} disabled={!name.trim()}>
        创建并选择
      </Button>
    </form>
  );
}

/** Choosing the card's base, and having that base checked. */
export function Destination({ review }: { review: CardReview }) {
  // `newBaseName` has two empty states: undefined means the form is closed, and an empty string
  // means it is open with nothing typed. Test it against undefined, not for truthiness.
  const { card, editor, newBaseName, busyWith } = review;
  const bases = usePreparation((state) => state.bases);
  const query = usePreparation((state) => state.query);
  // Depends on the page's query as well as on the card's sources; without a target the merge
  // button is left out.
  const mergeTarget = mergeTargetAt(query, card.source_ids);
  // May name a base missing from `bases`. An extra option then stands for it, so the select still
  // has an entry for its value.
  const baseId = card.target_base_id;
  const isPreparing = card.status === "preparing";

  // The blank option goes through `Number("")`, which is 0, and `|| null` turns that into no base,
  // while "12" arrives as 12. Both checks are disabled while an editor is open.
  return (
    <Section
      title="选择这条卡片的知识库"
      note="每条卡片可以进入不同的知识库；选库后才检查已有知识和入库方式。"
    >
      <div className="flex gap-2">
        <Select
          aria-label="这条卡片的目标知识库"
          className="min-w-0 flex-1"
          value={baseId ?? ""}
          onChange={({ target }) => review.chooseBase(Number(target.value) || null)}
        >
          <option value="">未选择知识库</option>
          {baseId && !bases.some(({ id }) => id === baseId) && <option value={baseId}>所选知识库</option>}
          {bases.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </Select>
        <Button
          icon={<Plus size={14} />}
          aria-expanded={newBaseName !== undefined}
          onClick={() => review.setNewBaseName(newBaseName === undefined ? "" : undefined)}
        >
          新建知识库
        </Button>
      </div>
      {newBaseName !== undefined && <NewBaseForm name={newBaseName} review={review} />}
      <div className="flex flex-wrap gap-2 empty:hidden">
        {baseId && !card.plan && !isPreparing && (
          <Button
            kind="primary"
            busy={busyWith === "check"}
            disabled={!!editor}
            onClick={() => review.check()}
          >
            检查目标知识库并生成方案
          </Button>
        )}
        {mergeTarget && (
          <Button
            busy={busyWith === "merge"}
            disabled={!!editor}
            onClick={() => review.checkMerge(mergeTarget)}
          >
            检查原知识的合并方案
          </Button>
        )}
      </div>
      {isPreparing && (
        <Notice tone="accent" icon={<Spinner size={14} />}>
          正在读取目标知识库，检查新增或合并方式…
        </Notice>
      )}
    </Section>
  );
}
