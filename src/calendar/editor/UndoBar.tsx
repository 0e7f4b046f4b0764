import type { CalendarEvent } from "common/tasks";
import { useEffect, useState } from "react";
import { api } from "@/core/api";
import { useAction } from "@/core/async";
import { Button, Notice, useToast } from "@/core/ui";

const UNDO_SECONDS = 10;

/** Takes the event's id as its key. What comes back is a new event, without its tick and its notes. */
export function UndoBar({ event, onRestored }: { event: CalendarEvent; onRestored(): void }) {
  const toast = useToast();
  const { run, isBusy } = useAction("恢复日程失败");
  const [seconds, setSeconds] = useState(UNDO_SECONDS);
  useEffect(() => {
    if (seconds === 0) return;
    const timer = setTimeout(setSeconds, 1000, seconds - 1);
    return () => clearTimeout(timer);
  }, [seconds]);
  if (seconds === 0) return null;

  const restoreDeletedEvent = () =>
    run(async () => {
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
      setSeconds(0);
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
