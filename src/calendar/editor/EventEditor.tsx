import type { CalendarEvent } from "common/tasks";
import { Timer } from "lucide-react";
import type { FormEvent } from "react";
import { api } from "@/core/api";
import { useAction } from "@/core/async";
import { ChangedElsewhere } from "@/core/saving/ChangedElsewhere";
import { useKeptForm } from "@/core/saving/useKeptForm";
import {
  Button,
  MobileSheet,
  Notice,
  SheetActions,
  SheetForm,
  TextInput,
  useIsMobile,
  useToast,
} from "@/core/ui";
import {
  conflictsWith,
  EVENT_FIELD_NAMES,
  type EventForm,
  editorSpan,
  endsTooEarly,
  eventBody,
  eventChanges,
  formOf,
  withFocusPreset,
} from "../rules/event-form";
import { EventFields } from "./EventFields";
import { LinkedCloudNotes } from "./LinkedCloudNotes";

const ENDS_TOO_EARLY = "结束时间必须晚于开始时间";

interface EventEditorProps {
  form: EventForm;
  /** The whole series; none for a new event. */
  edited?: CalendarEvent;
  /** Whether the user has pointed at the day and the time of a new one. */
  isPlaced?: boolean;
  /** Those that it could collide with. */
  events: CalendarEvent[];
  onSaved(event: CalendarEvent): void;
  onDeleted(event: CalendarEvent): void;
  onClose(): void;
}

export function EventEditor({
  form: opened,
  edited: known,
  isPlaced,
  events,
  onSaved,
  onDeleted,
  onClose,
}: EventEditorProps) {
  const toast = useToast();
  const kept = useKeptForm({
    place: `event:${known?.id ?? "new"}`,
    record: known,
    formOf: (event) => (event ? formOf(event) : opened),
    read: known && (() => api.calendarEvents.get(known.id)),
    fieldNames: EVENT_FIELD_NAMES,
    asStored: (form, event) => (event ? formOf({ ...event, ...eventBody(form, event) }) : form),
    keepsRecord: true,
    chosen: isPlaced ? ["date", "startTime", "allDay"] : [],
    question: "日程尚未保存，确定放弃修改吗？",
  });
  const { form, record: edited, isEdited, change } = kept;
  const { run, isBusy, busyWith } = useAction();
  const close = () => !isBusy && kept.mayClose() && onClose();
  const span = editorSpan(form);
  const isInvalid = endsTooEarly(form);
  const conflicts = span && !isInvalid ? conflictsWith(span, events, edited?.id) : [];

  const saveCalendarEditor = () =>
    run(async () => {
      if (isInvalid) throw new Error(ENDS_TOO_EARLY);
      if (!form.title.trim() || !form.date) throw new Error("请填写日程标题和日期");
      const create = (form: EventForm, _: unknown, key: string) =>
        api.calendarEvents.create(eventBody(form), key);
      const saved = await kept.save(
        (form, event, key) =>
          event
            ? api.calendarEvents.update(event.id, {
                ...eventChanges(form, event),
                expected_revision: event.revision,
              })
            : create(form, event, key),
        create,
      );
      toast.success(edited ? "日程已更新" : "日程已创建");
      onClose();
      onSaved(saved);
    }, "save");

  function submit(event: FormEvent) {
    event.preventDefault();
    if (form.title.trim()) saveCalendarEditor();
  }

  function deleteCalendarEvent(event: CalendarEvent) {
    if (!confirm(event.repeat_rule ? "确定删除整个重复日程系列吗？" : "确定删除这个日程吗？")) return;
    run(async () => {
      await api.calendarEvents.delete(event.id).catch(() => Promise.reject(new Error("删除失败")));
      kept.forget();
      onDeleted(event);
      onClose();
    });
  }

  return (
    <MobileSheet
      title={edited?.repeat_rule ? "编辑重复日程（整个系列）" : edited ? "编辑日程" : "新建日程"}
      closeLabel="关闭编辑窗口"
      desktopDialog
      focusInput
      fullHeight={useIsMobile()}
      priority={80}
      busy={isBusy}
      onClose={close}
    >
      <SheetForm busy={isBusy} className="flex flex-col gap-3" onSubmit={submit}>
        <Button
          size="sm"
          className="self-start"
          icon={<Timer size={14} />}
          onClick={() => change(withFocusPreset(form))}
        >
          套用 50 分钟专注时段
        </Button>
        <TextInput
          required
          aria-label="日程标题"
          placeholder="日程标题"
          value={form.title}
          onChange={({ target }) => change({ title: target.value })}
        />
        {edited && (
          <LinkedCloudNotes
            event={{ ...edited, title: form.title.trim(), description: form.description }}
            beforeLeaving={async () => !isEdited || saveCalendarEditor()}
          />
        )}
        <EventFields
          form={form}
          onChange={change}
          warnings={
            isInvalid ? (
              <Notice tone="danger">{ENDS_TOO_EARLY}</Notice>
            ) : (
              conflicts.length > 0 && (
                <Notice tone="warning" role="status" title={`与 ${conflicts.length} 项日程冲突`}>
                  <p className="line-clamp-2">
                    {conflicts
                      .slice(0, 3)
                      .map(({ title }) => title)
                      .join("、")}
                  </p>
                </Notice>
              )
            )
          }
        />
        <ChangedElsewhere form={kept} />
        <SheetActions>
          {edited && (
            <Button kind="danger" disabled={isBusy} onClick={() => deleteCalendarEvent(edited)}>
              删除
            </Button>
          )}
          <Button className="ml-auto" onClick={close}>
            取消
          </Button>
          <Button kind="primary" type="submit" busy={busyWith === "save"} disabled={isBusy || isInvalid}>
            {busyWith === "save" ? "保存中" : "保存"}
          </Button>
        </SheetActions>
      </SheetForm>
    </MobileSheet>
  );
}
