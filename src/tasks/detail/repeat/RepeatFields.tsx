/*
 * Edits the repeat part of the open task's draft: the rule comes first, and the end conditions
 * show only while a rule is set. Values are read from the draft's form, and a change goes back
 * through `draft.edit` with just the field that changed. `RepeatScope` stands apart, as it works
 * on the task's scope store and not on the form.
 */
import { ChoiceField, MomentField } from "@/core/ui";
import { FieldRow } from "../fields/FieldRow";
import { useDraft, useOpenTask } from "../panel/OpenTaskContext";
import { RepeatRow } from "./RepeatRow";
import { RepeatScope } from "./RepeatScope";

/**
 * The form holds a boolean, but the choice field works with strings: true shows as "completion"
 * and false as "plan", and the change handler turns a pick back by comparing it with "completion".
 */
const BASES = [
  { value: "plan", label: "按原计划日期" },
  { value: "completion", label: "按实际完成日期" },
] as const;

/** How a task repeats, and when it stops to. */
export function RepeatFields() {
  const { draft } = useOpenTask().task;
  const form = useDraft((state) => state.form);
  // The limit goes into the draft as the input's text, so an emptied field stores "" and shows the
  // placeholder for no limit.
  return (
    <div>
      <RepeatRow value={form.repeat_rule} onChange={(repeat_rule) => draft.edit({ repeat_rule })} />
      {form.repeat_rule && (
        <fieldset className="min-w-0">
          <legend className="pt-1 pl-6.5 text-faint text-xs">结束条件</legend>
          <RepeatScope />
          <FieldRow label="结束日期">
            <MomentField
              look="quiet"
              type="date"
              label="结束日期"
              value={form.repeat_end_date}
              min={form.due_date || undefined}
              onChange={(repeat_end_date) => draft.edit({ repeat_end_date })}
            />
          </FieldRow>
          <FieldRow label="总次数">
            <input
              type="number"
              inputMode="numeric"
              aria-label="总次数"
              min={1}
              max={999}
              placeholder="不限"
              value={form.repeat_limit}
              onChange={(event) => draft.edit({ repeat_limit: event.target.value })}
              className="kit-quiet-field w-24 pr-6.5 text-right [appearance:textfield] max-md:placeholder:text-base"
            />
          </FieldRow>
          <FieldRow label="下一期计算基准">
            <ChoiceField
              label="下一期计算基准"
              value={form.repeat_from_completion ? "completion" : "plan"}
              options={BASES}
              onChange={(basis) => draft.edit({ repeat_from_completion: basis === "completion" })}
            />
          </FieldRow>
        </fieldset>
      )}
    </div>
  );
}
