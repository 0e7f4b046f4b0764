/*
 * Draws the top bar of the event panel, with the check box, the start of the event and the close
 * button; it keeps no state and passes each action to its caller.
 */
import type { CalendarEvent } from "common/tasks";
import { CalendarDays, X } from "lucide-react";
import { formatMonthDayTime } from "@/core/format/dates";
import { IconButton } from "@/core/ui";
import { TaskCheckBox } from "../../list/TaskCheckBox";
import type { EventForm } from "./event-form";

interface EventHeaderProps {
  event: CalendarEvent;
  /**
   * Its start has to be that of the occurrence on show, since it is printed without any further
   * shift.
   */
  form: EventForm;
  isReadOnly: boolean;
  onToggle(): void;
  onClose(): void;
}

/**
 * The check box takes its completion from the event, set after the form is spread so that the
 * record wins.
 */
export const EventHeader = ({ event, form, isReadOnly, onToggle, onClose }: EventHeaderProps) => (
  <header className="flex h-12 shrink-0 items-center gap-1 border-line border-b pr-2 pl-3 max-md:h-[54px] max-md:px-1">
    <TaskCheckBox
      todo={{ ...form, completed: event.completed }}
      label={event.completed ? "恢复日程" : "完成日程"}
      disabled={isReadOnly}
      onToggle={onToggle}
    />
    <span aria-hidden className="mx-1 h-4 w-px bg-line-strong" />
    <span className="flex min-w-0 flex-1 items-center gap-1.5 px-2 text-muted text-sm">
      <CalendarDays size={16} className="shrink-0" />
      {formatMonthDayTime(form.start)}
    </span>
    <IconButton label="关闭日程详情" onClick={onClose}>
      <X size={18} />
    </IconButton>
  </header>
);
