/*
 * Edits the draft's reminders, which are kept as one string of codes. The chips, the minutes field
 * and the clear button each work out a whole new string and write it to the draft, and the draft's
 * change renders them again. No choice is kept in the component itself.
 */
import { MOST_REMINDER_MINUTES, REMINDER_OPTIONS, toggleCode } from "common/reminder-codes";
import { splitCodes } from "common/task-codes";
import { Bell, X } from "lucide-react";
import { Button, IconButton } from "@/core/ui";
import { ChoiceChip } from "../fields/ChoiceChip";
import { FieldRow } from "../fields/FieldRow";
import { useDraft, useOpenTask } from "../panel/OpenTaskContext";
import { customReminder, reminderMinutes, withMinutes } from "./custom-reminder";

/** Any number of reminders, one of them with minutes of the user's own. */
export function ReminderChips() {
  const { draft } = useOpenTask().task;
  const reminder = useDraft(({ form }) => form.reminder);
  const codes = splitCodes(reminder);
  // Decides between the minutes field and the chip that adds one. That chip toggles in
  // "custom:10", so the next render finds a custom code and shows the field instead.
  const custom = customReminder(reminder);
  // Replaces the whole string, so a caller has to pass along the codes that should stay.
  const edit = (next: string) => draft.edit({ reminder: next });
  // The option with an empty value gets no chip, since the clear button does that job. The minutes
  // field has only a default value: each keystroke goes through `withMinutes` into the draft, but
  // React leaves the typed text alone, even when it is half finished.
  return (
    <div className="my-1 border-line border-y pb-3">
      <FieldRow icon={Bell} label="提醒">
        {codes.length > 0 && (
          <Button kind="quiet" size="sm" onClick={() => edit("")}>
            清除
          </Button>
        )}
      </FieldRow>
      <div className="grid grid-cols-3 gap-x-2">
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
          <span className="col-span-2 my-1 flex h-8 items-center whitespace-nowrap rounded-lg bg-accent-soft pl-3 text-accent text-sm max-md:h-9">
            提前
            <input
              type="number"
              inputMode="numeric"
              aria-label="提前的分钟数"
              min={1}
              max={MOST_REMINDER_MINUTES}
              defaultValue={reminderMinutes(custom)}
              onChange={(event) => edit(withMinutes(reminder, custom, event.target.value))}
              onBlur={(event) => {
                // On leaving the field, its text is set back to the minutes of the custom code in
                // the draft, in case the typed text differs from them.
                event.target.value = reminderMinutes(custom);
              }}
              className="-outline-offset-2 mx-1 h-full w-18 rounded-md text-center font-medium underline decoration-accent/40 underline-offset-4 [appearance:textfield]"
            />
            分钟
            <IconButton
              label="删除自定义提醒"
              className="ml-auto"
              onClick={() => edit(toggleCode(reminder, custom))}
            >
              <X size={14} />
            </IconButton>
          </span>
        ) : (
          <ChoiceChip onClick={() => edit(toggleCode(reminder, "custom:10"))}>+ 自定义</ChoiceChip>
        )}
      </div>
    </div>
  );
}
