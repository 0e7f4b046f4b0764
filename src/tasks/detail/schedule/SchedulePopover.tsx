/*
 * Offers quick choices, a month grid, a time, one reminder and the repeat rule in a dialog over
 * the task. Quick choices and the clear button apply a whole plan through `plan` and then close
 * it. The grid and the fields below write to the draft at once and leave it open, so the confirm
 * button has nothing to save and only calls `onClose`.
 */
import { REMINDER_OPTIONS, reminderLabel } from "common/reminder-codes";
import { splitCodes } from "common/task-codes";
import { Bell, CalendarPlus, Clock, Moon, Sun, Sunrise } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { Button, ChoiceField, MomentField, Tabs, useFocusBack } from "@/core/ui";
import { FieldRow } from "../fields/FieldRow";
import { useDraft, useOpenTask } from "../panel/OpenTaskContext";
import { RepeatRow } from "../repeat/RepeatRow";
import { RepeatScope } from "../repeat/RepeatScope";
import { MonthGrid } from "./MonthGrid";
import { moveDue, nearDays, pickRangeDay, planFor } from "./schedule";

/**
 * The one quick choice with a time; the others pass undefined, so `planFor` uses its default ""
 * and the day has no due time.
 */
const EVENING = "20:00";
const TABS = [
  { value: "day", label: "日期" },
  { value: "range", label: "时间段" },
] as const;

/** The dates, one reminder and the repeat of a task, below the header. It stays until a choice closes it. */
export function SchedulePopover({ onClose }: { onClose(): void }) {
  const { draft, plan } = useOpenTask().task;
  const form = useDraft((state) => state.form);
  // Decides only what a click in the grid means and which days it marks. Switching tabs changes
  // nothing in the form: a task with two dates keeps its start in the "day" tab, though only the
  // due date is marked there.
  const [tab, setTab] = useState<"day" | "range">("day");
  const isRange = tab === "range";
  const { today, tomorrow, monday } = nearDays();
  const choices = [
    { label: "今天", icon: Sun, day: today },
    { label: "明天", icon: Sunrise, day: tomorrow },
    { label: "下周", icon: CalendarPlus, day: monday },
    { label: "晚上", icon: Moon, day: today, time: EVENING },
  ];
  // The field shows the first code only, and a pick replaces the whole list: "10m,custom:45" shows
  // as 10m, and after a pick only the new code is left.
  const [reminder = ""] = splitCodes(form.reminder);
  // A code that is not among the options, such as a lead the user typed, gets an entry of its own
  // in front, or the field would have no option for its value. That entry goes once a listed one
  // is picked.
  const isListed = REMINDER_OPTIONS.some(({ value }) => value === reminder);
  const dialog = useRef<HTMLDivElement>(null);

  useFocusBack();
  // The next Tab leads to what it holds.
  useEffect(() => dialog.current?.focus({ preventScroll: true }), []);

  // A div takes focus from a script only with a `tabIndex`; -1 allows that without making the
  // dialog itself a Tab stop. The grid's clicks work on the current form, not on one saved at
  // focus as in `ScheduleCard`, because a click gives a finished date and passes no others on its
  // way.
  return (
    <div
      ref={dialog}
      tabIndex={-1}
      role="dialog"
      aria-label="日期与提醒"
      className="absolute top-[52px] left-3 z-20 flex max-h-[calc(100%-60px)] w-80 scroll-pb-12 flex-col gap-2 overflow-y-auto rounded-lg border border-line bg-raised p-3 shadow-floating outline-none"
    >
      <Tabs look="bar" tabs={TABS} value={tab} onChange={setTab} />
      <div className="grid grid-cols-4">
        {choices.map(({ label, icon: Icon, day, time }) => (
          <button
            key={label}
            type="button"
            onClick={() => {
              // Keeps the reminder and a start that is not later than the day, but drops the start
              // time.
              plan(planFor(form, day, time));
              onClose();
            }}
            className="flex flex-col items-center gap-1 rounded-md py-1.5 text-muted text-xs transition-colors hover:bg-hover hover:text-ink active:bg-pressed"
          >
            <Icon size={18} strokeWidth={1.75} />
            {label}
          </button>
        ))}
      </div>
      <MonthGrid
        opensOn={form.due_date}
        selected={isRange ? [form.start_date, form.due_date] : [form.due_date]}
        onPick={(day) => draft.edit(isRange ? pickRangeDay(form, day) : moveDue(form, day))}
      />
      <div className="border-line border-t px-1.5 pt-1">
        <FieldRow icon={Clock} label="时间">
          <MomentField
            look="quiet"
            type="time"
            label="时间"
            value={form.due_time}
            disabled={!form.due_date}
            onChange={(due_time) => draft.edit({ due_time })}
          />
        </FieldRow>
        <FieldRow icon={Bell} label="提醒">
          <ChoiceField
            label="提醒"
            value={reminder}
            options={
              isListed
                ? REMINDER_OPTIONS
                : [{ value: reminder, label: reminderLabel(reminder) }, ...REMINDER_OPTIONS]
            }
            onChange={(next) => draft.edit({ reminder: next })}
          />
        </FieldRow>
        <RepeatRow value={form.repeat_rule} onChange={(repeat_rule) => draft.edit({ repeat_rule })} />
        {form.repeat_rule && <RepeatScope />}
      </div>
      {/* In a low window it stays in sight while the rest scrolls. */}
      <div className="-mx-0.5 -mt-2 -mb-3 sticky -bottom-3 flex justify-between bg-raised px-0.5 pt-2 pb-3">
        <Button
          kind="quiet"
          size="sm"
          onClick={() => {
            // Without a day, `planFor` empties both dates, both times and the reminder. The repeat
            // rule is not among the fields it returns.
            plan(planFor(form, ""));
            onClose();
          }}
        >
          清除
        </Button>
        <Button kind="primary" size="sm" onClick={onClose}>
          确定
        </Button>
      </div>
    </div>
  );
}
