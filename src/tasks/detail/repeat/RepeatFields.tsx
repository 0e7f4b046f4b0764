import { useStore } from "zustand";
import { ChoiceField } from "../fields/ChoiceField";
import { FieldRow } from "../fields/FieldRow";
import { MomentField } from "../fields/MomentField";
import { QUIET_FIELD } from "../fields/quiet-field";
import { useDraft, useOpenTask } from "../panel/OpenTaskContext";
import { RepeatRow } from "./RepeatRow";

const SCOPES = [
  { value: "single", label: "仅本次（后续保持原计划）" },
  { value: "series", label: "整个系列（影响后续任务）" },
] as const;

const BASES = [
  { value: "plan", label: "按原计划日期" },
  { value: "completion", label: "按实际完成日期" },
] as const;

/** How a task repeats, and when it stops to. */
export function RepeatFields() {
  const { draft, options } = useOpenTask().task;
  const form = useDraft((state) => state.form);
  const scope = useStore(options, ({ repeatScope }) => repeatScope);
  return (
    <div>
      <RepeatRow value={form.repeat_rule} onChange={(repeat_rule) => draft.edit({ repeat_rule })} />
      {form.repeat_rule && (
        <fieldset className="min-w-0">
          <legend className="pt-1 pl-6.5 text-faint text-xs">结束条件</legend>
          <FieldRow label="修改范围">
            <ChoiceField
              label="修改范围"
              value={scope}
              options={SCOPES}
              onChange={(repeatScope) => options.setState({ repeatScope })}
            />
          </FieldRow>
          <FieldRow label="结束日期">
            <MomentField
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
              className={`${QUIET_FIELD} w-24 pr-6.5 text-right [appearance:textfield] max-md:placeholder:text-base`}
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
