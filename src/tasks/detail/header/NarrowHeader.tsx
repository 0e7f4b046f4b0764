/*
 * Draws the header of an open task with the state of saving, the schedule button, a menu and the
 * button that completes or restores the task. The task and its draft come from the context, while
 * the schedule's state and the actions come from the caller. Only whether the menu is open is kept
 * here. A choice of priority in the menu goes straight into the draft as an edit.
 */
import { quadrantOf } from "common/task-codes";
import { ArrowLeft, Ellipsis, Flag } from "lucide-react";
import { type RefObject, useState } from "react";
import { Button, classes, IconButton, LAYERS, Menu, MenuItem, MenuSeparator } from "@/core/ui";
import { firstClickOnly } from "../../list/firstClickOnly";
import { PRIORITY_OPTIONS, PRIORITY_STYLES } from "../../rules/quadrants";
import type { SaveState } from "../draft/draft";
import { useDraft, useOpenTask } from "../panel/OpenTaskContext";
import { formPriority } from "./priorities";
import { ScheduleButton } from "./ScheduleButton";
import type { TaskTool } from "./useTaskTools";

/**
 * Being a record over `SaveState`, it must have an entry for each state, or the types do not
 * check.
 */
const SAVE_STATES: Record<SaveState, { text: string; ink: string }> = {
  saved: { text: "已保存", ink: "text-success" },
  dirty: { text: "修改将自动保存", ink: "text-muted" },
  saving: { text: "正在保存…", ink: "text-muted" },
  error: { text: "保存失败，请点击返回重试", ink: "text-danger" },
};

interface NarrowHeaderProps {
  tools: TaskTool[];
  isScheduleOpen: boolean;
  onSchedule(): void;
  /**
   * Serves both ways: the button reads "恢复" for a completed task and "完成" otherwise, but calls the
   * same function.
   */
  onComplete(): void;
  onBack(): void;
  /** What the link menu hangs on. */
  menuAnchor: RefObject<HTMLDivElement | null>;
}

export function NarrowHeader(props: NarrowHeaderProps) {
  const { tools, isScheduleOpen, onSchedule, onComplete, onBack, menuAnchor } = props;
  // A read-only task shows "只读" in place of the saving state and cannot be completed or given a
  // priority. Going back and the schedule button stay enabled, and each tool brings its own
  // `isDisabled`.
  const { todo, isReadOnly } = useOpenTask();
  const { text, ink } = SAVE_STATES[useDraft(({ saveState }) => saveState)];
  const [isMenuOpen, setMenuOpen] = useState(false);
  return (
    <header className="flex h-[54px] shrink-0 items-center border-line border-b px-1">
      <IconButton label="保存并返回任务列表" onClick={onBack}>
        <ArrowLeft size={20} />
      </IconButton>
      <p role="status" className={classes("min-w-0 flex-1 text-balance px-1 text-xs", ink)}>
        {isReadOnly ? <span className="text-muted">只读</span> : text}
      </p>
      <ScheduleButton isOpen={isScheduleOpen} onClick={onSchedule} />
      <div ref={menuAnchor}>
        <IconButton label="更多操作" aria-expanded={isMenuOpen} onClick={() => setMenuOpen(!isMenuOpen)}>
          <Ellipsis size={20} />
        </IconButton>
      </div>
      <Button
        kind="quiet"
        className="text-accent!"
        disabled={isReadOnly}
        onClick={firstClickOnly(onComplete)}
      >
        {todo.completed ? "恢复" : "完成"}
      </Button>
      {isMenuOpen && <MoreMenu anchor={menuAnchor} tools={tools} onClose={() => setMenuOpen(false)} />}
    </header>
  );
}

interface MoreMenuProps {
  anchor: RefObject<HTMLDivElement | null>;
  /**
   * Titles serve as React keys in the menu, so no two tools may share one.
   */
  tools: TaskTool[];
  onClose(): void;
}

function MoreMenu({ anchor, tools, onClose }: MoreMenuProps) {
  const { task, isReadOnly } = useOpenTask();
  // Taken from the form and not from the saved task, so the check mark follows an edit that is
  // still waiting to be saved.
  const priority = useDraft(({ form }) => formPriority(form));
  // The menu is told to close before the action runs, so an action that opens something on the
  // same anchor does not have it closed by `onClose` afterwards.
  const closeAnd = (action: () => void) => () => {
    onClose();
    action();
  };
  return (
    <Menu
      anchor={anchor}
      align="end"
      label="更多操作"
      priority={LAYERS.detailMenu.priority}
      onClose={onClose}
    >
      {PRIORITY_OPTIONS.map(({ value, label }) => (
        <MenuItem
          key={value}
          icon={<Flag size={16} style={{ color: PRIORITY_STYLES[value].color }} />}
          checked={value === priority}
          disabled={isReadOnly}
          onSelect={closeAnd(() => task.draft.edit(quadrantOf(value)))}
        >
          优先级：{label}
        </MenuItem>
      ))}
      <MenuSeparator />
      {tools.map(({ title, icon: Icon, isDisabled, run }) => (
        <MenuItem key={title} icon={<Icon size={16} />} disabled={isDisabled} onSelect={closeAnd(run)}>
          {title}
        </MenuItem>
      ))}
    </Menu>
  );
}
