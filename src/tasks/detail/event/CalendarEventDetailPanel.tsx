import { priorityOf, quadrantOf } from "common/task-codes";
import type { CalendarEvent } from "common/tasks";
import { CalendarDays, Clock, Flag, Trash2, X } from "lucide-react";
import { useRef } from "react";
import { useStore } from "zustand";
import { formatMonthDayTime } from "@/core/format/dates";
import { Button, IconButton, LAYERS, MomentField, useBackDismiss, useIsMobile, useToast } from "@/core/ui";
import { TaskCheckBox } from "../../list/TaskCheckBox";
import { PRIORITY_OPTIONS } from "../../rules/quadrants";
import { ChoiceField } from "../fields/ChoiceField";
import { FieldRow } from "../fields/FieldRow";
import { TitleField } from "../fields/TitleField";
import { DetailBody } from "../panel/DetailBody";
import { DetailFrame } from "../panel/DetailFrame";
import { RepeatRow } from "../repeat/RepeatRow";
import { type EventForm, moveEvent, startClock, startDay } from "./event-form";
import { type ReadEvent, type SaveEvent, useEventDraft } from "./useEventDraft";

interface CalendarEventDetailPanelProps {
  event: CalendarEvent;
  width: number;
  onRead: ReadEvent;
  onSave: SaveEvent;
  onToggle(): void;
  onDelete(): void;
  onClose(): void;
}

/** One calendar event, edited in place. Each field saves itself when it is left. */
export function CalendarEventDetailPanel(props: CalendarEventDetailPanelProps) {
  const { event, width, onRead, onSave, onToggle, onDelete, onClose } = props;
  const draft = useEventDraft(event, onRead, onSave);
  const form = useStore(draft, (state) => state.form);
  const isReadOnly = Boolean(event.external_source);
  const isMobile = useIsMobile();
  const toast = useToast();
  // A date or time that is being typed passes others on its way.
  const entered = useRef(form);
  const enter = () => {
    entered.current = draft.getState().form;
  };

  // Each field that is left tries again, so only the last try, on leaving the event, tells of a failure.
  const save = () => draft.flush();

  function change(fields: Partial<EventForm>) {
    draft.edit(fields);
    save();
  }

  async function saveAndClose() {
    if (isReadOnly) return onClose();
    await draft.leave().then(onClose, () => toast.error("日程尚未保存，请重试后返回"));
  }
  useBackDismiss(isMobile, saveAndClose, LAYERS.detail.priority);

  return (
    <DetailFrame label="日程详情" width={width}>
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
          {formatMonthDayTime(form.start_time)}
        </span>
        <IconButton label="关闭日程详情" onClick={onClose}>
          <X size={18} />
        </IconButton>
      </header>
      <DetailBody>
        <TitleField
          label="日程标题"
          value={form.title}
          isDone={event.completed}
          readOnly={isReadOnly}
          onChange={(title) => draft.edit({ title })}
          onLeave={save}
        />
        <textarea
          rows={11}
          aria-label="日程描述"
          placeholder="添加描述…"
          value={form.description}
          readOnly={isReadOnly}
          onChange={({ target }) => draft.edit({ description: target.value })}
          onBlur={save}
          className="mt-1 block w-full resize-y bg-transparent text-base leading-[1.9] outline-none"
        />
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
              onChange={(day) => day && change(moveEvent(entered.current, { day }))}
            />
          </FieldRow>
          <FieldRow icon={Clock} label="时间">
            {event.all_day && <span className="text-muted text-sm">全天</span>}
            <MomentField
              look="quiet"
              type="time"
              label="时间"
              value={startClock(form)}
              disabled={isReadOnly || event.all_day}
              onFocus={enter}
              onChange={(clock) => clock && change(moveEvent(entered.current, { clock }))}
            />
          </FieldRow>
          <RepeatRow
            value={form.repeat_rule ?? ""}
            disabled={isReadOnly}
            onChange={(rule) => change({ repeat_rule: rule || null })}
          />
        </section>
        <section className="mt-1 border-line border-y py-1">
          <FieldRow icon={Flag} label="优先级">
            <ChoiceField
              label="优先级"
              value={priorityOf(form.importance, form.urgency)}
              options={PRIORITY_OPTIONS}
              disabled={isReadOnly}
              onChange={(priority) => change(quadrantOf(priority))}
            />
          </FieldRow>
        </section>
        {!isReadOnly && (
          <Button
            kind="danger"
            size="sm"
            icon={<Trash2 size={16} />}
            className="-ml-2 mt-3 mb-6 gap-2.5! self-start"
            onClick={onDelete}
          >
            删除日程
          </Button>
        )}
      </DetailBody>
    </DetailFrame>
  );
}
