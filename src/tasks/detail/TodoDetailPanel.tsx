import type { Todo } from "common/tasks";
import { Repeat } from "lucide-react";
import { type KeyboardEvent, useRef, useState } from "react";
import { useAction } from "@/core/async";
import { LAYERS, useBackDismiss, useIsMobile, useIsWide, useToast } from "@/core/ui";
import { ActivityLog } from "./activity/ActivityLog";
import { AgentRuns } from "./agent-runs/AgentRuns";
import { AttachmentList } from "./attachments/AttachmentList";
import { Description } from "./description/Description";
import { TitleField } from "./fields/TitleField";
import { NarrowHeader } from "./header/NarrowHeader";
import { UnsavedNotice } from "./header/UnsavedNotice";
import { useTaskTools } from "./header/useTaskTools";
import { WideHeader } from "./header/WideHeader";
import { LinkedNotes } from "./linked-notes/LinkedNotes";
import { LinkMenu } from "./linked-notes/LinkMenu";
import { OutsideSource } from "./outside-source/OutsideSource";
import { DetailBody } from "./panel/DetailBody";
import { DetailFrame } from "./panel/DetailFrame";
import { EmptyPanel } from "./panel/EmptyPanel";
import { OpenTaskContext, useDraft, useOpenTask } from "./panel/OpenTaskContext";
import { useShownTask } from "./panel/useShownTask";
import { RepeatScope } from "./repeat/RepeatScope";
import { ScheduleCard } from "./schedule/ScheduleCard";
import { SchedulePopover } from "./schedule/SchedulePopover";

interface TaskActions {
  onToggle(): void;
  onClose(): void;
  /** The agent has changed tasks on the server. */
  onChangedElsewhere?(): void;
}

interface TodoDetailPanelProps extends TaskActions {
  todo: Todo | null;
  width: number;
  /** Saves exactly this `todo`, also when it is called after another one was opened. */
}

/** One task, edited in place. There is no save button: everything saves itself. */
export function TodoDetailPanel({ todo, width, ...actions }: TodoDetailPanelProps) {
  // `task.key` becomes the React key of `TaskView`, so a different key mounts a fresh view with
  // its schedule and link menu closed.
  const task = useShownTask(todo);
  if (todo && task)
    return (
      <OpenTaskContext value={{ task, todo, isReadOnly: todo.access_role === "viewer" }}>
        <TaskView key={task.key} width={width} {...actions} />
      </OpenTaskContext>
    );
  return <EmptyPanel width={width} />;
}

function TaskView({ width, onToggle, onClose, onChangedElsewhere }: TaskActions & { width: number }) {
  const { task, todo, isReadOnly } = useOpenTask();
  const { draft } = task;
  const isWide = useIsWide();
  const isMobile = useIsMobile();
  const toast = useToast();
  const completing = useAction();
  const title = useDraft(({ form }) => form.title);
  const [isScheduleOpen, setScheduleOpen] = useState(false);
  const [isLinkMenuOpen, setLinkMenuOpen] = useState(false);
  // The header gets this ref to attach, and `LinkMenu` takes it as the element to stand at.
  const menuAnchor = useRef<HTMLDivElement>(null);
  // The callback opens or closes the link menu. `tools` go to the header, while `chooser` and
  // `upload` belong to the hidden file input below.
  const { tools, chooser, upload } = useTaskTools(() => setLinkMenuOpen(!isLinkMenuOpen));

  // Closes only once the text is saved. A viewer has nothing to save and leaves at once; an empty
  // title shows an error and keeps the panel open.
  async function saveAndClose() {
    if (isReadOnly) return onClose();
    if (!draft.hasTitle()) return toast.error("任务标题不能为空");
    // A failed save ends in the empty handler, so the panel stays open with the text in it and no
    // rejection goes unhandled.
    await draft.save({ evenUnchanged: true }).then(onClose, () => {});
  }

  // Until it has saved, a second press means the same.
  const complete = () =>
    completing.run(async () => {
      // Checked before saving, so that a task without a title is neither saved nor completed.
      if (!draft.hasTitle()) return toast.error("任务标题不能为空");
      try {
        // The save must come before `onToggle`: if it fails, the return below leaves the task as
        // it was, and the user can press again.
        await draft.save();
      } catch {
        return toast.error("保存失败，请重试后再完成任务");
      }
      onToggle();
    });

  // Ctrl+S or Cmd+S saves at once. Keys pressed in any field of the panel bubble up to the frame,
  // where this listens.
  function onKeyDown(event: KeyboardEvent) {
    // Lower case also catches the capital S that comes with Shift or Caps Lock.
    if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== "s") return;
    // Comes before the check for viewers, so that the browser's own save dialog stays away for
    // them too.
    event.preventDefault();
    if (!isReadOnly) draft.flush({ evenUnchanged: true });
  }

  // Going back takes the same path as the close button, so an empty title or a failed save holds
  // the panel open here as well.
  useBackDismiss(isMobile, saveAndClose, LAYERS.detail.priority);

  // What both headers share. Completing and closing are passed separately, since the two name and
  // handle them differently.
  const header = {
    tools,
    menuAnchor,
    isScheduleOpen,
    onSchedule: () => setScheduleOpen(!isScheduleOpen),
  };
  // One flag opens the schedule in two places: as a popover in a wide window, as a card in the
  // body otherwise. In the narrow layout the description is not pinned while that card is open.
  return (
    <DetailFrame label="任务详情" width={width} onKeyDown={onKeyDown}>
      {isWide ? (
        <>
          <WideHeader {...header} onToggle={onToggle} onClose={saveAndClose} />
          {todo.repeat_rule && !isReadOnly && (
            <div className="detail-column shrink-0 border-line border-b">
              <RepeatScope icon={Repeat} />
            </div>
          )}
          <UnsavedNotice />
        </>
      ) : (
        <NarrowHeader {...header} onComplete={complete} onBack={saveAndClose} />
      )}
      {isWide && isScheduleOpen && <SchedulePopover onClose={() => setScheduleOpen(false)} />}
      {isLinkMenuOpen && <LinkMenu anchor={menuAnchor} onClose={() => setLinkMenuOpen(false)} />}
      <input
        ref={chooser}
        type="file"
        hidden
        aria-label="选择附件"
        accept=".png,.jpg,.jpeg,.gif,.webp,.pdf,.txt,.md,.zip,.docx,.xlsx"
        onChange={upload}
      />
      <DetailBody>
        <TitleField
          label="任务标题"
          value={title}
          isDone={todo.completed}
          readOnly={isReadOnly}
          onChange={(next) => draft.edit({ title: next })}
          onLeave={() => draft.flush()}
        />
        <AgentRuns onChangedElsewhere={onChangedElsewhere} />
        <Description isPinned={isWide || !isScheduleOpen} />
        <div className="flex flex-col gap-1.5 pt-3 empty:hidden">
          <OutsideSource />
          <LinkedNotes />
          <AttachmentList />
        </div>
        {!isWide && isScheduleOpen && <ScheduleCard />}
        <ActivityLog />
      </DetailBody>
    </DetailFrame>
  );
}
