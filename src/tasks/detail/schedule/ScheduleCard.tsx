/*
 * Edits the whole schedule of the open task in one card, which scrolls itself into view when it
 * mounts. The chips replace several fields at once through `plan`, while the date and time fields
 * send their changes to `draft.edit`. A date field does not compute from the current form but from
 * the one saved when it got the focus, so the other end can come back while the user is still
 * typing.
 */
import { CalendarCheck, CalendarDays, Clock } from "lucide-react";
import { useEffect, useRef } from "react";
import { MomentField } from "@/core/ui";
import { ChoiceChip } from "../fields/ChoiceChip";
import { FieldRow } from "../fields/FieldRow";
import { useDraft, useOpenTask } from "../panel/OpenTaskContext";
import { ReminderChips } from "../reminders/ReminderChips";
import { RepeatFields } from "../repeat/RepeatFields";
import { moveDue, moveStart, nearDays, planFor } from "./schedule";

/** All about when, for narrow windows: dates, times, reminders and the repeat. */
export function ScheduleCard() {
  const { draft, plan } = useOpenTask().task;
  const form = useDraft((state) => state.form);
  const card = useRef<HTMLElement>(null);
  // A date that is being typed passes other dates on its way, and each would push the other end along.
  const entered = useRef(form);
  // Must run on focus, before the first change. With a start of 2025-03-08, a due date that passes
  // 2025-03-02 on its way to 2025-03-25 first pulls the start to 03-02; the next change starts
  // from the saved form again and gives back 03-08. Computed from the current form, the start
  // would stay at 03-02.
  const enter = () => {
    entered.current = draft.getState().form;
  };
  // Worked out on each render, so the chips follow the clock as soon as the card renders again.
  const { today, tomorrow, weekend, monday } = nearDays();
  // A due time needs a due date: without one, both its field and the all-day chip are disabled.
  const hasDue = form.due_date !== "";

  // The empty dependency list keeps later edits from scrolling the card again.
  useEffect(() => {
    card.current?.scrollIntoView({ block: "start", behavior: "smooth" });
  }, []);

  // A day chip sets the due date, clears both times and keeps a start that is not later; for
  // 2025-03-05 a start of 03-08 becomes 03-05. The reminder stays, except with the no-date chip,
  // which empties it too. If two chips name the same day, both show as chosen. The all-day chip
  // clears the times and leaves the dates alone.
  return (
    <section ref={card} aria-label="时间与提醒" className="border-line border-b pt-4 pb-2">
      <h3 className="mb-1.5 font-medium text-muted text-xs">时间与提醒</h3>
      <div className="flex gap-2 *:grow">
        {[
          { label: "今天", day: today },
          { label: "明天", day: tomorrow },
          { label: "周末", day: weekend },
          { label: "下周一", day: monday },
        ].map(({ label, day }) => (
          <ChoiceChip key={label} isChosen={form.due_date === day} onClick={() => plan(planFor(form, day))}>
            {label}
          </ChoiceChip>
        ))}
        <ChoiceChip onClick={() => plan(planFor(form, ""))}>无日期</ChoiceChip>
      </div>
      <div className="mt-1">
        <FieldRow icon={CalendarDays} label="开始">
          <MomentField
            look="quiet"
            type="date"
            label="开始日期"
            value={form.start_date}
            max={form.due_date || undefined}
            onFocus={enter}
            onChange={(day) => draft.edit(moveStart(entered.current, day))}
          />
          <MomentField
            look="quiet"
            type="time"
            label="开始时间"
            value={form.start_time}
            onChange={(start_time) => draft.edit({ start_time })}
          />
        </FieldRow>
        <FieldRow icon={CalendarCheck} label="截止">
          <MomentField
            look="quiet"
            type="date"
            label="截止日期"
            value={form.due_date}
            min={form.start_date || undefined}
            onFocus={enter}
            onChange={(day) => draft.edit(moveDue(entered.current, day))}
          />
        </FieldRow>
        <FieldRow icon={Clock} label="时间">
          <ChoiceChip
            isChosen={hasDue && !form.due_time}
            disabled={!hasDue}
            onClick={() => plan({ start_time: "", due_time: "" })}
          >
            全天
          </ChoiceChip>
          <span className="w-2" />
          <MomentField
            look="quiet"
            type="time"
            label="截止时间"
            value={form.due_time}
            disabled={!hasDue}
            onChange={(due_time) => draft.edit({ due_time })}
          />
        </FieldRow>
        <ReminderChips />
        <RepeatFields />
      </div>
    </section>
  );
}
