import { CalendarDays, Clock } from "lucide-react";
import { useRef } from "react";
import { MomentField } from "@/core/ui";
import { FieldRow } from "../fields/FieldRow";
import { RepeatRow } from "../repeat/RepeatRow";
import { type EventForm, moveEvent, startClock, startDay } from "./event-form";

interface EventTimesProps {
  isAllDay: boolean;
  form: EventForm;
  isReadOnly: boolean;
  onChange(change: Partial<EventForm>): void;
}

export function EventTimes({ isAllDay, form, isReadOnly, onChange }: EventTimesProps) {
  // A date or time that is being typed passes others on its way.
  const entered = useRef(form);
  const enter = () => {
    entered.current = form;
  };
  return (
    <section aria-label="时间与提醒" className="mt-3 border-line border-t pt-3">
      <h3 className="mb-1 font-medium text-muted text-xs">时间与提醒</h3>
      <FieldRow icon={CalendarDays} label="日期">
        <MomentField
          look="quiet"
          type="date"
          label="日期"
          value={startDay(form)}
          disabled={isReadOnly}
          onFocus={enter}
          onChange={(day) => day && onChange(moveEvent(entered.current, { day }))}
        />
      </FieldRow>
      <FieldRow icon={Clock} label="时间">
        {isAllDay && <span className="text-muted text-sm">全天</span>}
        <MomentField
          look="quiet"
          type="time"
          label="时间"
          value={startClock(form)}
          disabled={isReadOnly || isAllDay}
          onFocus={enter}
          onChange={(clock) => clock && onChange(moveEvent(entered.current, { clock }))}
        />
      </FieldRow>
      <RepeatRow
        value={form.repeat_rule ?? ""}
        disabled={isReadOnly}
        onChange={(rule) => onChange({ repeat_rule: rule || null })}
      />
    </section>
  );
}
