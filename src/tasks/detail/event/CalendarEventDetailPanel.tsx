import { priorityOf, quadrantOf } from "common/task-codes";
import type { CalendarEvent } from "common/tasks";
import { Flag, Trash2 } from "lucide-react";
import { useStore } from "zustand";
import { Button, ChoiceField, LAYERS, useBackDismiss, useIsMobile, useToast } from "@/core/ui";
import { PRIORITY_OPTIONS } from "../../rules/quadrants";
import { FieldRow } from "../fields/FieldRow";
import { TitleField } from "../fields/TitleField";
import { DetailBody } from "../panel/DetailBody";
import { DetailFrame } from "../panel/DetailFrame";
import { EventHeader } from "./EventHeader";
import { EventTimes } from "./EventTimes";
import type { EventForm } from "./event-form";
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
      <EventHeader event={event} form={form} isReadOnly={isReadOnly} onToggle={onToggle} onClose={onClose} />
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
        <EventTimes isAllDay={event.all_day} form={form} isReadOnly={isReadOnly} onChange={change} />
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
