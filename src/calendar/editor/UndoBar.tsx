/*
 * Offers to bring back a deleted event until a deadline, with a countdown. The clock drives
 * `seconds`; at zero the timer stops and the bar renders nothing. Restoring creates an event from
 * the copy passed in and then tells the owner.
 */
import type { CalendarEvent } from "common/tasks";
import { useEffect, useState } from "react";
import { api } from "@/core/api";
import { useAction } from "@/core/async";
import { Button, Notice, useToast } from "@/core/ui";

interface UndoBarProps {
  event: CalendarEvent;
  /** In milliseconds. */
  until: number;
  onRestored(): void;
}

/**
 * Rounds up, so 1200 ms left reads as 2 and zero appears only once the moment has come. A moment
 * in the past gives 0, not a negative number.
 */
const secondsTo = (moment: number) => Math.max(0, Math.ceil((moment - Date.now()) / 1000));

/** Takes the event's id as its key. What comes back is a new event, without its tick and its notes. */
export function UndoBar({ event, until, onRestored }: UndoBarProps) {
  const toast = useToast();
  const { run, isBusy } = useAction("恢复日程失败");
  const [seconds, setSeconds] = useState(() => secondsTo(until));
  const isOver = seconds === 0;
  // Each tick reads the clock again instead of subtracting one, so late or throttled ticks don't
  // stretch the time. Depending on `isOver` rather than `seconds` keeps one interval running until
  // the end.
  useEffect(() => {
    if (isOver) return;
    const timer = setInterval(() => setSeconds(secondsTo(until)), 1000);
    return () => clearInterval(timer);
  }, [isOver, until]);
  if (isOver) return null;

  const restoreDeletedEvent = () =>
    run(async () => {
      // Picks the fields by name, so the old id and the rest of the record aren't sent along.
      const { title, description, start_time, end_time, all_day, color, importance, urgency, repeat_rule } =
        event;
      await api.calendarEvents.create({
        title,
        description,
        start_time,
        end_time,
        all_day,
        color,
        importance,
        urgency,
        repeat_rule,
      });
      toast.success("已恢复日程");
      onRestored();
    });

  return (
    <Notice
      role="timer"
      className="m-2"
      action={
        <Button size="sm" busy={isBusy} onClick={restoreDeletedEvent}>
          撤销删除
        </Button>
      }
    >
      “{event.title}”已删除，{seconds} 秒内可以恢复。
    </Notice>
  );
}
