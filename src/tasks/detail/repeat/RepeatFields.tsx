import type { RepeatRule } from "common/tasks";
import { useStore } from "zustand";
import { REPEAT_OPTIONS } from "../../rules/options";
import type { TodoRepeatScope } from "../draft/todo-form";
import { FieldRow } from "../fields/FieldRow";
import { MomentField } from "../fields/MomentField";
import { QUIET_FIELD } from "../fields/quietField";
import { useDraft, useOpenTask } from "../panel/OpenTaskContext";

/** How a task repeats, and when it stops to. */
export function RepeatFields() {
  const { draft, options } = useOpenTask().task;
  const form = useDraft((state) => state.form);
  const scope = useStore(options, ({ repeatScope }) => repeatScope);
  return (
    <>
      <FieldRow label="重复">
        <select
          aria-label="重复"
          value={form.repeat_rule}
          onChange={(event) => draft.edit({ repeat_rule: event.target.value as RepeatRule })}
          className={QUIET_FIELD}
        >
          {REPEAT_OPTIONS.map(({ value, label }) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </select>
      </FieldRow>
      {form.repeat_rule && (
        <fieldset className="pt-3">
          <legend className="sr-only">结束条件</legend>
          <div aria-hidden className="text-muted text-sm">
            结束条件
          </div>
          <FieldRow label="修改范围">
            <select
              aria-label="修改范围"
              value={scope}
              onChange={(event) => options.setState({ repeatScope: event.target.value as TodoRepeatScope })}
              className={`${QUIET_FIELD} min-w-0`}
            >
              <option value="single">仅本次（后续保持原计划）</option>
              <option value="series">整个系列（影响后续任务）</option>
            </select>
          </FieldRow>
          <FieldRow label="结束日期">
            <MomentField
              type="date"
              aria-label="结束日期"
              value={form.repeat_end_date}
              min={form.due_date || undefined}
              onChange={(repeat_end_date) => draft.edit({ repeat_end_date })}
            />
          </FieldRow>
          <FieldRow label="总次数">
            <input
              type="number"
              aria-label="总次数"
              min={1}
              max={999}
              placeholder="不限"
              value={form.repeat_limit}
              onChange={(event) => draft.edit({ repeat_limit: event.target.value })}
              className={`${QUIET_FIELD} w-24 text-right`}
            />
          </FieldRow>
          <FieldRow label="下一期计算基准">
            <select
              aria-label="下一期计算基准"
              value={`${form.repeat_from_completion}`}
              onChange={(event) => draft.edit({ repeat_from_completion: event.target.value === "true" })}
              className={QUIET_FIELD}
            >
              <option value="false">按原计划日期</option>
              <option value="true">按实际完成日期</option>
            </select>
          </FieldRow>
        </fieldset>
      )}
    </>
  );
}
