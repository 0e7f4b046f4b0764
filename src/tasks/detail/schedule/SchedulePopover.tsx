import { splitCodes } from "common/task-codes";
import type { RepeatRule } from "common/tasks";
import { Bell, CalendarPlus, Clock, Moon, Repeat, Sun, Sunrise } from "lucide-react";
import { type ReactNode, useState } from "react";
import { Button, classes } from "@/core/ui";
import { REPEAT_OPTIONS } from "../../rules/options";
import { REMINDER_OPTIONS, reminderLabel } from "../../rules/reminders";
import { MomentField } from "../fields/MomentField";
import { QUIET_FIELD } from "../fields/quietField";
import { useDraft, useOpenTask } from "../panel/OpenTaskContext";
import { MonthGrid } from "./MonthGrid";
import { moveDue, nearDays, pickRangeDay, planFor } from "./schedule";

const EVENING = "20:00";

/** The dates, one reminder and the repeat of a task, below the header. It stays until a choice closes it. */
export function SchedulePopover({ onClose }: { onClose(): void }) {
  const { draft } = useOpenTask().task;
  const form = useDraft((state) => state.form);
  const [isRange, setRange] = useState(false);
  const { today, tomorrow, monday } = nearDays();
  const choices = [
    { label: "今天", icon: Sun, plan: () => planFor(form, today) },
    { label: "明天", icon: Sunrise, plan: () => planFor(form, tomorrow) },
    { label: "下周", icon: CalendarPlus, plan: () => planFor(form, monday) },
    { label: "晚上", icon: Moon, plan: () => planFor(form, today, EVENING) },
  ];
  const [reminder = ""] = splitCodes(form.reminder);
  const isListed = REMINDER_OPTIONS.some(({ value }) => value === reminder);

  return (
    <div
      role="dialog"
      aria-label="日期与提醒"
      className="absolute top-[52px] left-3 z-20 flex max-h-[calc(100%-60px)] w-72 flex-col gap-3 overflow-y-auto rounded-lg border border-line bg-raised p-3 shadow-floating"
    >
      <div role="tablist" className="grid grid-cols-2 gap-1 rounded-md bg-panel p-0.5">
        {["日期", "时间段"].map((label, index) => {
          const isCurrent = isRange === (index === 1);
          return (
            <button
              key={label}
              type="button"
              role="tab"
              aria-selected={isCurrent}
              onClick={() => setRange(index === 1)}
              className={classes(
                "h-7 rounded-sm text-sm transition-colors",
                isCurrent ? "bg-raised font-medium text-ink shadow-xs" : "text-muted hover:text-ink",
              )}
            >
              {label}
            </button>
          );
        })}
      </div>
      <div className="grid grid-cols-4">
        {choices.map(({ label, icon: Icon, plan }) => (
          <button
            key={label}
            type="button"
            onClick={() => {
              draft.edit(plan());
              onClose();
            }}
            className="flex flex-col items-center gap-1 rounded-md py-1.5 text-muted text-xs transition-colors hover:bg-hover hover:text-ink active:bg-pressed"
          >
            <Icon size={18} strokeWidth={1.75} />
            {label}
          </button>
        ))}
      </div>
      <MonthGrid
        opensOn={form.due_date}
        selected={isRange ? [form.start_date, form.due_date] : [form.due_date]}
        onPick={(day) => draft.edit(isRange ? pickRangeDay(form, day) : moveDue(form, day))}
      />
      <div className="border-line border-t pt-1">
        <Row icon={<Clock size={16} />} label="时间">
          <MomentField
            type="time"
            aria-label="时间"
            value={form.due_time}
            disabled={!form.due_date}
            onChange={(due_time) => draft.edit({ due_time })}
          />
        </Row>
        <Row icon={<Bell size={16} />} label="提醒">
          <select
            aria-label="提醒"
            value={reminder}
            onChange={(event) => draft.edit({ reminder: event.target.value })}
            className={QUIET_FIELD}
          >
            {!isListed && <option value={reminder}>{reminderLabel(reminder)}</option>}
            {REMINDER_OPTIONS.map(({ value, label }) => (
              <option key={value} value={value}>
                {label}
              </option>
            ))}
          </select>
        </Row>
        <Row icon={<Repeat size={16} />} label="重复">
          <select
            aria-label="重复"
            value={form.repeat_rule}
            onChange={(event) => draft.edit({ repeat_rule: event.target.value as RepeatRule })}
            className={QUIET_FIELD}
          >
            {REPEAT_OPTIONS.map(({ value, label }) => (
              <option key={value} value={value}>
                {label}
              </option>
            ))}
          </select>
        </Row>
      </div>
      <div className="flex justify-between">
        <Button
          kind="quiet"
          size="sm"
          onClick={() => {
            draft.edit(planFor(form, ""));
            onClose();
          }}
        >
          清除
        </Button>
        <Button kind="primary" size="sm" onClick={onClose}>
          确定
        </Button>
      </div>
    </div>
  );
}

const Row = ({ icon, label, children }: { icon: ReactNode; label: string; children: ReactNode }) => (
  <div className="flex h-9 items-center gap-2 pl-1.5 text-muted text-sm">
    {icon}
    <span className="flex-1">{label}</span>
    {children}
  </div>
);
