/*
 * Edits an existing habit or creates a new one, possibly filled in from a preset. The form splits
 * the stored `frequency` text into a kind and a list of weekdays: `formOf` makes that split and
 * `fieldsOf` joins it again, so the two must stay in step. `useKeptForm` holds the form and takes
 * part in closing and saving, while the page's `saveHabit` runs the save. The sheet closes after a
 * save only if that reports success.
 */
import { HABIT_LIMITS, type Habit, type HabitFields, planDays } from "common/habits";
import type { FormEvent } from "react";
import { api } from "@/core/api";
import { changedFields } from "@/core/keep-known";
import { ChangedElsewhere } from "@/core/saving/ChangedElsewhere";
import { useKeptForm } from "@/core/saving/useKeptForm";
import {
  Button,
  Field,
  IconButton,
  MobileSheet,
  SheetActions,
  SheetForm,
  TextArea,
  TextInput,
} from "@/core/ui";
import { Choices } from "../Choices";
import { tooLongText } from "../tooLongText";
import { FIRST_LOOK, HabitLook } from "./HabitLook";
import { HABIT_FREQUENCIES, HABIT_WEEKDAYS } from "./rules";
import { type Habits, readHabit } from "./useHabits";

/**
 * Keyed by form fields, not stored ones. `kind` and `weekdays` share a label because together they
 * make up the one frequency the user sees.
 */
const FIELD_NAMES = {
  name: "习惯名称",
  icon: null,
  color: null,
  kind: "重复频率",
  weekdays: "重复频率",
  target_count: "次数",
  description: "行动说明",
};

/**
 * Accepts a partial habit, so a blank start, a preset and a stored record all take the same path,
 * with defaults for whatever is absent.
 */
function formOf({
  name = "",
  icon = FIRST_LOOK.icon,
  color = FIRST_LOOK.color,
  frequency,
  target_count = 1,
  description,
}: Partial<Habit>) {
  // Keeps the part before the colon: `custom:1,3,5` gives `custom`, and `weekly` stays as it is.
  // Without a frequency the habit starts as daily.
  const kind = frequency?.split(":")[0] ?? "daily";
  // The weekdays 1, 3 and 5 are a starting choice for a habit without a frequency. They show, and
  // are stored, only if the kind is switched to custom.
  return {
    name,
    icon,
    color,
    kind,
    weekdays: frequency ? planDays(frequency) : [1, 3, 5],
    target_count,
    description: description ?? "",
  };
}

type HabitForm = ReturnType<typeof formOf>;

/**
 * The inverse of `formOf`. `kind` and `weekdays` are taken out of the rest, so only the joined
 * `frequency` goes to the API.
 */
function fieldsOf({ kind, weekdays, ...fields }: HabitForm): HabitFields {
  // Sorting makes the text independent of the order of clicks: 5, 1, 3 becomes `custom:1,3,5`.
  // `toSorted` returns a copy, which leaves the array in the form state untouched. For other kinds
  // the weekdays are dropped.
  const frequency = kind === "custom" ? `custom:${weekdays.toSorted().join(",")}` : kind;
  return { ...fields, frequency };
}

/** A `habit` without an id is a new one, with whatever a preset has filled in. */
export function HabitEditor({
  habit,
  page: { isSaving: isBusy, saveHabit },
  onClose,
}: {
  habit: Partial<Habit>;
  page: Habits;
  onClose(): void;
}) {
  const { id } = habit;
  // An existing habit with id 12 is kept under `habit:12`, a blank new one under `habit:new`, and
  // a preset under `habit:new:` and its name. Only an existing habit has something to read again.
  const kept = useKeptForm({
    // A preset has a place of its own, or what was typed for another habit would stand over its name.
    place: ["habit", id ?? "new", id ? "" : habit.name].filter(Boolean).join(":"),
    record: habit,
    formOf,
    read: id === undefined ? undefined : () => readHabit(id),
    fieldNames: FIELD_NAMES,
    // A round trip through the stored shape levels out what storage can't hold. Weekdays picked
    // before switching back to daily are replaced by the plan days of `daily`.
    asStored: (form) => formOf(fieldsOf(form)),
    keepsRecord: true,
    question: "习惯尚未保存，确定放弃修改吗？",
  });
  const { form, change } = kept;
  // Checked from left to right: during a save nothing happens, and `onClose` runs only if the kept
  // form lets go.
  const close = () => !isBusy && kept.mayClose() && onClose();
  const { kind, weekdays } = form;
  const target = form.target_count;
  // An emptied number field arrives as `Number("")`, which is 0; it is shown as blank and fails
  // here, as does 2.5. A custom plan needs at least one weekday, or its frequency would end at the
  // colon.
  const isValid =
    form.name.trim() !== "" &&
    Number.isInteger(target) &&
    target >= 1 &&
    target <= 100 &&
    (kind !== "custom" || weekdays.length > 0);
  const [targetLabel, targetHint] =
    kind === "weekly"
      ? ["每周累计次数", "周一至周日累计，同一天可以多次记录"]
      : ["每个计划日次数", "达到设定次数后，当天记为完成"];

  async function submit(event: FormEvent) {
    event.preventDefault();
    // Has the same parameters as the save callback below, so it can serve both as the path for a
    // new habit and as the second argument of `kept.save`.
    const create = (form: HabitForm, _: unknown, key: string) => api.habits.create(fieldsOf(form), key);
    // An update is compared with the newest record, not with the one the editor opened on. Both
    // sides pass through `fieldsOf`, so they have the same shape. If only the count went from 1 to
    // 3, `target_count` is the one field sent, beside the revision the comparison was based on.
    const save = () =>
      kept.save(
        (form, newest, key) =>
          id
            ? api.habits.update(id, {
                ...changedFields(fieldsOf(formOf(newest)), fieldsOf(form)),
                expected_revision: newest.revision,
              })
            : create(form, newest, key),
        create,
      );
    // On a falsy result the sheet stays open with everything typed still in it.
    if (await saveHabit(save, id ? "习惯已更新" : "习惯已创建")) onClose();
  }

  return (
    <MobileSheet
      title={habit.id ? "编辑习惯" : "新建习惯"}
      closeLabel="关闭编辑"
      desktopDialog
      focusInput
      busy={isBusy}
      onClose={close}
    >
      <SheetForm busy={isBusy} className="flex flex-col gap-4" onSubmit={submit}>
        <Field label="习惯名称">
          {(ids) => (
            <TextInput
              {...ids}
              required
              maxLength={HABIT_LIMITS.name}
              placeholder="例如：睡前阅读 10 页"
              value={form.name}
              onChange={({ target }) => change({ name: target.value })}
            />
          )}
        </Field>
        <Choices
          label="重复频率"
          options={HABIT_FREQUENCIES}
          value={kind}
          onChange={(kind) => change({ kind })}
        />
        {kind === "custom" && (
          <div className="-mt-2 flex flex-wrap max-md:justify-between md:gap-1">
            {HABIT_WEEKDAYS.map(({ weekday, label }) => (
              <IconButton
                key={weekday}
                label={`周${label}`}
                active={weekdays.includes(weekday)}
                onClick={() =>
                  change({
                    weekdays: weekdays.includes(weekday)
                      ? weekdays.filter((each) => each !== weekday)
                      : [...weekdays, weekday],
                  })
                }
              >
                {label}
              </IconButton>
            ))}
          </div>
        )}
        <Field label={targetLabel} hint={targetHint}>
          {(ids) => (
            <TextInput
              {...ids}
              type="number"
              required
              min={1}
              max={100}
              step={1}
              className="w-28"
              value={target || ""}
              onChange={({ target }) => change({ target_count: Number(target.value) })}
            />
          )}
        </Field>
        <Field
          label={
            <>
              行动说明 <span className="font-normal text-faint">选填</span>
            </>
          }
          error={tooLongText("行动说明", form.description, HABIT_LIMITS.description)}
        >
          {(ids) => (
            <TextArea
              {...ids}
              rows={2}
              placeholder="什么时候、在哪里，做什么？"
              value={form.description}
              onChange={({ target }) => change({ description: target.value })}
            />
          )}
        </Field>
        <HabitLook
          icon={form.icon}
          color={form.color}
          startsOpen={habit.id !== undefined}
          onChange={change}
        />
        {habit.id && <p className="text-faint text-xs">修改频率或次数后，历史统计会按新目标重新计算。</p>}
        <ChangedElsewhere form={kept} />
        <SheetActions>
          <Button disabled={isBusy} onClick={close}>
            取消
          </Button>
          <Button kind="primary" type="submit" busy={isBusy} disabled={!isValid}>
            {isBusy ? "保存中" : habit.id ? "保存修改" : "创建习惯"}
          </Button>
        </SheetActions>
      </SheetForm>
    </MobileSheet>
  );
}
