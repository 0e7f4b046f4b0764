/*
 * Shows one calendar event and edits it through a draft that lives outside the component. The
 * draft holds the form of the whole series, while the panel displays one occurrence of it, so the
 * shown start is worked out from the series start and a number of days. Typed text goes into the
 * draft at each keystroke and is flushed on leaving the field; picked values are flushed at once.
 * Unmounting leaves the draft, which is the last chance to report a failed save.
 */
import { plusDays } from "common/days";
import { priorityOf, quadrantOf } from "common/task-codes";
import type { CalendarEvent } from "common/tasks";
import { Flag, Trash2 } from "lucide-react";
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { seriesOf } from "@/core/calendar/seriesOf";
import { useAuth } from "@/core/session";
import { Button, ChoiceField, LAYERS, useBackDismiss, useIsMobile, useToast } from "@/core/ui";
import { PRIORITY_OPTIONS } from "../../rules/quadrants";
import { daysIntoSeries } from "../../state/calendar-events";
import { FieldRow } from "../fields/FieldRow";
import { TitleField } from "../fields/TitleField";
import { DetailBody } from "../panel/DetailBody";
import { DetailFrame } from "../panel/DetailFrame";
import { EventHeader } from "./EventHeader";
import { EventNotices } from "./EventNotices";
import { EventTimes } from "./EventTimes";
import { type EventStorage, eventDraftOf, lastingId } from "./event-draft";
import { type EventForm, moveEvent, startClock, startDay } from "./event-form";

interface CalendarEventDetailPanelProps {
  /**
   * Completion, all-day and external source are read from this record, whereas title, description,
   * times, repeat and priority are shown from the draft's form.
   */
  event: CalendarEvent;
  width: number;
  /**
   * The effect that shows and leaves the draft depends on this object, so passing a new one leaves
   * the draft and shows it again.
   */
  storage: EventStorage;
  onToggle(): void;
  onDelete(): void;
  onClose(): void;
}

/** One calendar event, edited in place. Each field saves itself when it is left. */
export const CalendarEventDetailPanel = (props: CalendarEventDetailPanelProps) => (
  <EventView key={lastingId(props.event.id)} {...props} />
);

function EventView({ event, width, storage, onToggle, onDelete, onClose }: CalendarEventDetailPanelProps) {
  const userId = useAuth().user?.id;
  // The initializer runs once per mount, so a later event prop does not swap the draft. Another
  // event gets its own draft only because the key on EventView changes with lastingId and forces a
  // new mount.
  const [draft] = useState(() => eventDraftOf(userId, seriesOf(event)));
  const form = useStore(draft.kept, (state) => state.form);
  // An event with an external source can be looked at only: its fields and check box are disabled,
  // the delete button is left out, and going back closes without a save.
  const isReadOnly = Boolean(event.external_source);
  const isMobile = useIsMobile();
  const toast = useToast();
  /** The series that was ended here last, and how many days into it the one came that stayed. */
  const [ended, setEnded] = useState<{ series: EventForm; days: number; start: string }>();
  // The draft is that of the series; shown is one of its occurrences, also while another repeat is being stored.
  const days = form.repeat_rule ? (event.repeat_rule ? daysIntoSeries(event) : (ended?.days ?? 0)) : 0;
  // With a series that starts on 2025-03-03 at 09:00 and an occurrence 2 days into it, this gives
  // "2025-03-05 09:00".
  const start = `${plusDays(startDay(form), days)} ${startClock(form)}`;

  // By the time leave fails the panel may be gone, so a toast has to carry the message.
  useEffect(() => {
    draft.show(storage);
    return () => void draft.leave().catch(() => toast.error("日程的最后一次修改未能保存，请重新打开确认"));
  }, [draft, storage, toast]);

  // For values that are picked in one go and have no blur to wait for. The draft must have the
  // change before it is flushed.
  function change(fields: Partial<EventForm>) {
    draft.change(fields);
    draft.flush();
  }

  /** Of a series that ends the shown one stays. Whoever takes that back at once has the whole series again. */
  function repeat(repeat_rule: EventForm["repeat_rule"]) {
    // Ending the repeat would otherwise make the event jump to the first day of the series. For a
    // series from March 3 shown 2 days in, the times move to March 5 before the rule is dropped.
    // On the first occurrence days is 0 and nothing has to move.
    if (!repeat_rule && days) {
      const stays = moveEvent(form, { day: plusDays(startDay(form), days) });
      setEnded({ series: form, days, start: stays.start });
      change({ repeat_rule, ...stays });
    } else if (ended?.start === form.start && ended.series.repeat_rule === repeat_rule) {
      // Undoing needs both the same rule and a start untouched since the ending. `ended` is kept
      // here, because days falls back on it until the event prop repeats again.
      change({ repeat_rule, start: ended.series.start, end: ended.series.end });
    } else {
      // Forgetting the old series brings the fallback for days to 0, so a different rule counts
      // from the occurrence that stayed.
      setEnded(undefined);
      change({ repeat_rule });
    }
  }

  // Unlike the close button, which calls onClose directly, this waits for the save and keeps the
  // panel open when it fails.
  async function saveAndClose() {
    if (isReadOnly) return onClose();
    await draft.saveToLeave().then(onClose, () => toast.error("日程尚未保存，请重试后返回"));
  }
  useBackDismiss(isMobile, saveAndClose, LAYERS.detail.priority);

  // The header gets the start of the shown occurrence, while EventTimes gets the series times
  // together with the days and adds them itself.
  return (
    <DetailFrame label="日程详情" width={width}>
      <EventHeader
        event={event}
        form={{ ...form, start }}
        isReadOnly={isReadOnly}
        onToggle={onToggle}
        onClose={onClose}
      />
      <EventNotices draft={draft} onClose={onClose} />
      <DetailBody>
        <TitleField
          label="日程标题"
          value={form.title}
          isDone={event.completed}
          readOnly={isReadOnly}
          onChange={(title) => draft.change({ title })}
          onLeave={draft.flush}
        />
        <textarea
          rows={11}
          aria-label="日程描述"
          placeholder="添加描述…"
          value={form.description}
          readOnly={isReadOnly}
          onChange={({ target }) => draft.change({ description: target.value })}
          onBlur={draft.flush}
          className="mt-1 block w-full resize-y bg-transparent text-base leading-[1.9] outline-none"
        />
        <EventTimes
          isAllDay={event.all_day}
          times={form}
          daysIntoSeries={days}
          repeatRule={form.repeat_rule}
          isReadOnly={isReadOnly}
          onMove={change}
          onRepeat={repeat}
        />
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
