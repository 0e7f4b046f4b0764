/*
 * Shows the day, clock time and repeat rule of an event and reports changes upwards without
 * storing them. The times it gets and gives back are those of the series, while the date field
 * shows the occurrence that lies daysIntoSeries later.
 */
import { plusDays } from "common/days";
import type { RepeatRule } from "common/tasks";
import { CalendarDays, Clock } from "lucide-react";
import { useRef } from "react";
import { MomentField } from "@/core/ui";
import { FieldRow } from "../fields/FieldRow";
import { RepeatRow } from "../repeat/RepeatRow";
import { moveEvent, startClock, startDay, type EventTimes as Times } from "./event-form";

interface EventTimesProps {
  isAllDay: boolean;
  times: Times;
  /** How many days after these times the occurrence that is shown comes. */
  daysIntoSeries: number;
  repeatRule: RepeatRule | null;
  isReadOnly: boolean;
  onMove(times: Times): void;
  onRepeat(rule: RepeatRule | null): void;
}

export function EventTimes(props: EventTimesProps) {
  const { isAllDay, times, daysIntoSeries, repeatRule, isReadOnly, onMove, onRepeat } = props;
  // A date or time that is being typed passes others on its way.
  const entered = useRef(times);
  // Each change while a field has focus is reckoned from the times held at focus, not from the
  // result of the previous change, so a half-typed date leaves no trace in the final one.
  const enter = () => {
    entered.current = times;
  };
  // A series from March 3 with 2 days into it shows March 5, so the picked day is passed to
  // moveEvent along with that offset; a clock time needs none. An emptied field is ignored and the
  // event keeps its times. The repeat row uses an empty string where the callers use null.
  return (
    <section aria-label="时间与提醒" className="mt-3 border-line border-t pt-3">
      <h3 className="mb-1 font-medium text-muted text-xs">时间与提醒</h3>
      <FieldRow icon={CalendarDays} label="日期">
        <MomentField
          look="quiet"
          type="date"
          label="日期"
          value={plusDays(startDay(times), daysIntoSeries)}
          disabled={isReadOnly}
          onFocus={enter}
          onChange={(day) => day && onMove(moveEvent(entered.current, { day }, daysIntoSeries))}
        />
      </FieldRow>
      <FieldRow icon={Clock} label="时间">
        {isAllDay && <span className="text-muted text-sm">全天</span>}
        <MomentField
          look="quiet"
          type="time"
          label="时间"
          value={startClock(times)}
          disabled={isReadOnly || isAllDay}
          onFocus={enter}
          onChange={(clock) => clock && onMove(moveEvent(entered.current, { clock }))}
        />
      </FieldRow>
      <RepeatRow value={repeatRule ?? ""} disabled={isReadOnly} onChange={(rule) => onRepeat(rule || null)} />
    </section>
  );
}
