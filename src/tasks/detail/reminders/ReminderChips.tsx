import { splitCodes } from "common/task-codes";
import { X } from "lucide-react";
import { IconButton } from "@/core/ui";
import { MOST_REMINDER_MINUTES, REMINDER_OPTIONS, toggleCode } from "../../rules/reminders";
import { ChoiceChip } from "../fields/ChoiceChip";
import { QUIET_FIELD } from "../fields/quietField";
import { useDraft, useOpenTask } from "../panel/OpenTaskContext";
import { customReminder, reminderMinutes, withMinutes } from "./custom-reminder";

/** Any number of reminders, one of them with minutes of the user's own. */
export function ReminderChips() {
  const { draft } = useOpenTask().task;
  const reminder = useDraft(({ form }) => form.reminder);
  const codes = splitCodes(reminder);
  const custom = customReminder(reminder);
  const edit = (next: string) => draft.edit({ reminder: next });
  return (
    <div className="py-3">
      <div className="mb-2 text-muted text-sm">提醒</div>
      <div className="flex flex-wrap gap-2">
        {REMINDER_OPTIONS.filter(({ value }) => value).map(({ value, label }) => (
          <ChoiceChip
            key={value}
            isChosen={codes.includes(value)}
            onClick={() => edit(toggleCode(reminder, value))}
          >
            {label}
          </ChoiceChip>
        ))}
        {custom ? (
          <span className="flex items-center rounded-full bg-accent-soft pr-1 pl-3 text-accent text-sm">
            提前
            <input
              type="number"
              aria-label="提前的分钟数"
              min={1}
              max={MOST_REMINDER_MINUTES}
              defaultValue={reminderMinutes(custom)}
              onChange={(event) => edit(withMinutes(reminder, custom, event.target.value))}
              onBlur={(event) => {
                event.target.value = reminderMinutes(custom);
              }}
              className={`${QUIET_FIELD} w-16 text-center text-accent [appearance:textfield]`}
            />
            分钟
            <IconButton label="删除自定义提醒" size="sm" onClick={() => edit(toggleCode(reminder, custom))}>
              <X size={14} />
            </IconButton>
          </span>
        ) : (
          <ChoiceChip onClick={() => edit(toggleCode(reminder, "custom:10"))}>+ 自定义</ChoiceChip>
        )}
        {codes.length > 0 && <ChoiceChip onClick={() => edit("")}>清除</ChoiceChip>}
      </div>
    </div>
  );
}
