/*
 * Renders the fields of a calendar event's form: dates, times, the all-day switch, repeat rule,
 * colour and description. It keeps no state. Values are read from `form`, and an accepted edit
 * goes out through `onChange` as a whole new form, which the owner has to pass back in before the
 * controls show it. Most edits are merged in by `change`, while the start date and start time go
 * through the form rules, because moving the start can concern more than one field.
 */
import type { RepeatRule } from "common/tasks";
import type { ReactNode } from "react";
import { CALENDAR_REPEAT_OPTIONS, EVENT_COLORS } from "@/core/calendar";
import { Checkbox, Field, MomentField, Select, TextArea } from "@/core/ui";
import { type EventForm, withDate, withStartTime } from "../rules/event-form";

interface EventFieldsProps {
  form: EventForm;
  /**
   * Gets a complete form, not a patch, so the owner can replace its copy outright.
   */
  onChange(form: EventForm): void;
  /** Stand under the times. */
  warnings: ReactNode;
}

/**
 * An emptied date or start time is ignored, so the form keeps its last usable value. The end time
 * is the exception: it isn't required, and clearing it is passed on. Ticking all-day only takes
 * the two time fields off the screen; `startTime` and `endTime` are left in the form here, so
 * unticking can show them again. `warnings` stands outside that condition and appears for all-day
 * events too.
 */
export function EventFields({ form, onChange, warnings }: EventFieldsProps) {
  // Merges over the form of the current render. Two calls from one handler would both start from
  // that same form, and the second would drop the first one's edit, so fields that belong together
  // go in one call. Picking an end of 10:00 sends `endTime` and `isEndSet: true` at once, which
  // marks the end as chosen by hand.
  const change = (fields: Partial<EventForm>) => onChange({ ...form, ...fields });
  return (
    <>
      <div className="flex items-end gap-4">
        <Field label="日期" className="flex-1">
          {(ids) => (
            <MomentField
              {...ids}
              type="date"
              required
              value={form.date}
              onChange={(date) => date && onChange(withDate(form, date))}
            />
          )}
        </Field>
        <Checkbox className="h-8" checked={form.allDay} onChange={(allDay) => change({ allDay })}>
          全天
        </Checkbox>
      </div>
      <div className="grid grid-cols-2 gap-3 md:grid-cols-[3fr_2fr_2fr]">
        <Field label="结束日期" className="max-md:col-span-2">
          {(ids) => (
            <MomentField
              {...ids}
              type="date"
              required
              min={form.date}
              value={form.endDate}
              onChange={(endDate) => endDate && change({ endDate, isEndSet: true })}
            />
          )}
        </Field>
        {!form.allDay && (
          <>
            <Field label="开始">
              {(ids) => (
                <MomentField
                  {...ids}
                  type="time"
                  required
                  value={form.startTime}
                  onChange={(startTime) => startTime && onChange(withStartTime(form, startTime))}
                />
              )}
            </Field>
            <Field label="结束">
              {(ids) => (
                <MomentField
                  {...ids}
                  type="time"
                  value={form.endTime}
                  onChange={(endTime) => change({ endTime, isEndSet: true })}
                />
              )}
            </Field>
          </>
        )}
      </div>
      {warnings}
      <Field label="重复">
        {(ids) => (
          <Select
            {...ids}
            value={form.repeat}
            onChange={({ target }) => change({ repeat: target.value as RepeatRule })}
          >
            {CALENDAR_REPEAT_OPTIONS.map(({ value, label }) => (
              <option key={value} value={value}>
                {label}
              </option>
            ))}
          </Select>
        )}
      </Field>
      <fieldset>
        <legend className="mb-2 font-medium text-muted text-sm">颜色</legend>
        <div className="flex flex-wrap gap-3 px-1 max-md:gap-4">
          {EVENT_COLORS.map((color, place) => (
            <input
              key={color}
              type="radio"
              name="color"
              aria-label={`颜色 ${place + 1}`}
              checked={color === form.color}
              style={{ background: color }}
              className="size-5 cursor-pointer appearance-none rounded-full ring-ink ring-offset-2 ring-offset-raised outline-offset-4 transition-transform checked:scale-110 checked:ring-2 max-md:size-9"
              onChange={() => change({ color })}
            />
          ))}
        </div>
      </fieldset>
      <Field label="描述">
        {(ids) => (
          <TextArea
            {...ids}
            rows={2}
            placeholder="添加描述..."
            value={form.description}
            onChange={({ target }) => change({ description: target.value })}
          />
        )}
      </Field>
    </>
  );
}
