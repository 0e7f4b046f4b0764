/*
 * Lays out the task panel's header in one row: check box, schedule button, priority, tools and
 * close button. What the buttons do and whether the schedule is open come in as props, while the
 * task and its draft come from the context. The two buttons with components of their own read that
 * context themselves.
 */
import { X } from "lucide-react";
import type { RefObject } from "react";
import { IconButton } from "@/core/ui";
import { TaskCheckBox } from "../../list/TaskCheckBox";
import { shownListView } from "../../rules/lists";
import { useTasks } from "../../state/TasksProvider";
import { useDraft, useOpenTask } from "../panel/OpenTaskContext";
import { PriorityButton } from "./PriorityButton";
import { ScheduleButton } from "./ScheduleButton";
import type { TaskTool } from "./useTaskTools";

interface WideHeaderProps {
  /**
   * Shown in the given order. The label serves as the React key, so two tools must not share one.
   */
  tools: TaskTool[];
  isScheduleOpen: boolean;
  onSchedule(): void;
  onToggle(): void;
  onClose(): void;
  /** What the link menu hangs on. */
  menuAnchor: RefObject<HTMLDivElement | null>;
}

export function WideHeader(props: WideHeaderProps) {
  const { tools, isScheduleOpen, onSchedule, onToggle, onClose, menuAnchor } = props;
  const { todo, isReadOnly } = useOpenTask();
  // Importance and urgency come from the draft, like the flag in PriorityButton, so the check box
  // and the flag change together on a press.
  const importance = useDraft(({ form }) => form.importance);
  const urgency = useDraft(({ form }) => form.urgency);
  // Matters only for the close button, which is hidden from the xl width on in the list view and
  // stays at any width in the other views.
  const isBesideRows = useTasks((state) => shownListView(state) === "list");
  return (
    <header className="@container flex h-12 shrink-0 items-center gap-1 border-line border-b pr-2 pl-3">
      <TaskCheckBox
        todo={{ title: "", completed: todo.completed, importance, urgency }}
        label={todo.completed ? "恢复任务" : "完成任务"}
        disabled={isReadOnly}
        onToggle={onToggle}
      />
      <span aria-hidden className="mx-1 h-4 w-px bg-line-strong" />
      <ScheduleButton isOpen={isScheduleOpen} onClick={onSchedule} />
      <div ref={menuAnchor} className="ml-auto flex shrink-0 items-center @max-sm:*:w-7">
        <PriorityButton />
        {tools.map(({ label, title, icon: Icon, isBusy, isDisabled, run }) => (
          <IconButton
            key={label}
            label={label}
            title={title}
            disabled={isDisabled}
            aria-busy={isBusy || undefined}
            onClick={run}
          >
            <Icon size={16} className={isBusy ? "animate-pulse" : undefined} />
          </IconButton>
        ))}
        {/* Beside rows in a wide window the panel keeps its place also while it is empty. */}
        <IconButton label="关闭任务详情" className={isBesideRows ? "xl:hidden" : undefined} onClick={onClose}>
          <X size={18} />
        </IconButton>
      </div>
    </header>
  );
}
