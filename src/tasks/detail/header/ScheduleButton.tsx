/*
 * Renders the due date of the open task as a button, with small signs for a reminder and a repeat.
 * These follow the draft, so they change while the user edits, whereas completion comes from the
 * page's record. Whether the schedule is open is held by the parent, which learns of a press
 * through `onClick`.
 */
import { Bell, CalendarDays, Repeat } from "lucide-react";
import { classes } from "@/core/ui";
import { dueLabel, isOverdue } from "../../rules/dates";
import { useDraft, useOpenTask } from "../panel/OpenTaskContext";

interface ScheduleButtonProps {
  isOpen: boolean;
  onClick(): void;
}

/** Says when the task is due and opens what changes it. In a narrow panel the date needs the room of the signs. */
export function ScheduleButton({ isOpen, onClick }: ScheduleButtonProps) {
  const { todo, isReadOnly } = useOpenTask();
  const date = useDraft(({ form }) => form.due_date);
  const time = useDraft(({ form }) => form.due_time);
  // Selecting a boolean instead of the text means that swapping one reminder for another gives
  // this selector nothing new to render.
  const reminds = useDraft(({ form }) => form.reminder !== "");
  const repeats = useDraft(({ form }) => form.repeat_rule !== "");
  // Joins the drafted date with the recorded completion, so a date moved in the draft is judged at
  // once, before it is saved.
  const isLate = isOverdue({ due_date: date, completed: todo.completed });
  return (
    <button
      type="button"
      aria-expanded={isOpen}
      disabled={isReadOnly}
      onClick={onClick}
      className={classes(
        "flex h-8 min-w-0 shrink items-center gap-1.5 rounded-md px-2 text-sm transition-colors hover:bg-hover active:bg-pressed max-md:h-11",
        isOpen && "bg-hover",
        isLate ? "text-danger" : date ? "text-accent" : "text-muted",
      )}
    >
      <CalendarDays size={16} className={classes("shrink-0", date && "@max-sm:hidden")} />
      <span className="truncate">{date ? dueLabel(date, time) : "设置日期"}</span>
      {reminds && <Bell size={12} className="shrink-0 opacity-80 max-md:hidden @max-sm:hidden" />}
      {repeats && <Repeat size={12} className="shrink-0 opacity-80 max-md:hidden @max-sm:hidden" />}
    </button>
  );
}
