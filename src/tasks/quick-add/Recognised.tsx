import { reminderLabel } from "common/reminder-codes";
import { readTypedTask } from "common/typed-tasks/readTypedTask";
import { Bell, CalendarDays, Hash, ListChecks, Repeat } from "lucide-react";
import { Chip, classes } from "@/core/ui";
import { dueLabel } from "../rules/dates";
import { REPEAT_OPTIONS } from "../rules/options";
import type { TasksState } from "../state/state";
import { useTaskParts } from "../state/TasksProvider";
import { newTask } from "./new-task";
import { typedLines } from "./typed-lines";

const DEFAULTS = { dateToday: true, reminder: "" };

/** What the typed text says besides the title, each part as a text for a chip. */
function recognisedIn(state: TasksState) {
  const [line = "", ...more] = typedLines(state.quickAddText);
  if (more.length > 0) return { lines: `将添加 ${more.length + 1} 个任务，每行一个` };
  const { parsed, tags } = readTypedTask(line);
  return {
    day: parsed && dueLabel(newTask(line, state, DEFAULTS).due_date, parsed.due_time),
    repeat: parsed?.repeat_rule && REPEAT_OPTIONS.find(({ value }) => value === parsed.repeat_rule)?.label,
    reminder: parsed?.reminder && reminderLabel(parsed.reminder),
    tags: tags.join(" "),
  };
}

export function Recognised({ className }: { className?: string }) {
  const { lines, day, repeat, reminder, tags } = useTaskParts(recognisedIn);
  const chips = [
    { icon: ListChecks, text: lines },
    { icon: CalendarDays, text: day },
    { icon: Repeat, text: repeat },
    { icon: Bell, text: reminder },
    ...(tags ?? "").split(" ").map((text) => ({ icon: Hash, text })),
  ].filter(({ text }) => text);
  if (chips.length === 0) return null;
  return (
    <ul aria-label="已识别" className={classes("flex flex-wrap gap-1.5", className)}>
      {chips.map(({ icon: Icon, text }) => (
        <li key={text} className="max-w-full">
          <Chip tone="accent" icon={<Icon size={12} className="shrink-0" />}>
            {text}
          </Chip>
        </li>
      ))}
    </ul>
  );
}
