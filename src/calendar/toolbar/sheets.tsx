/*
 * Draws two sheets that change the calendar's state: one moves the date, the other picks the view.
 * Both read `state` and call its methods; the typed date is the one thing kept locally. A jump or
 * a chosen view closes the sheet and then changes the state. Stepping by a period leaves the sheet
 * open, so that several steps can follow one another.
 */
import { toLocalDateText } from "common/days";
import { CalendarDays, Check } from "lucide-react";
import { useState } from "react";
import { CALENDAR_VIEWS, CalendarViewPreview, parseDateInput } from "@/core/calendar";
import { Button, Field, MobileSheet, MomentField } from "@/core/ui";
import { periodTitle } from "../rules/periods";
import type { CalendarViewState } from "../state/useCalendarView";

interface SheetProps {
  state: CalendarViewState;
  onClose(): void;
}

/**
 * Keeps the field as text, so that an unfinished date can stand in it, and parses that text again
 * on each render.
 */
function JumpForm({ date, onJump }: { date: Date; onJump(date: Date): void }) {
  // The starting text is taken on mount alone. `DateSheet` therefore keys this form by the
  // anchor's milliseconds: stepping to another period mounts it anew with the new date and drops
  // what was typed.
  const [text, setText] = useState(toLocalDateText(date));
  // Falsy while the text is no date, which also disables the button.
  const typed = parseDateInput(text);
  return (
    <form
      className="flex items-end gap-2"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load a page.
        event.preventDefault();
        if (typed) onJump(typed);
      }}
    >
      <Field label="跳转到日期" className="flex-1">
        {(ids) => <MomentField {...ids} type="date" value={text} onChange={setText} />}
      </Field>
      <Button kind="primary" type="submit" disabled={!typed}>
        跳转
      </Button>
    </form>
  );
}

export function DateSheet({ state, onClose }: SheetProps) {
  // Shared by 今天 and the form. 今天 makes its date at the press, not at the render, so a sheet left
  // open past midnight still jumps to the right day.
  function jump(date: Date) {
    onClose();
    state.jumpToDate(date);
  }
  return (
    <MobileSheet title="选择日期" bottomSheet desktopDialog onClose={onClose}>
      <div className="flex flex-col gap-4">
        <p className="flex items-center gap-2 font-medium">
          <CalendarDays size={16} className="text-accent" />
          {periodTitle(state.anchor, state.view)}
        </p>
        <div className="grid grid-cols-3 gap-2">
          <Button aria-label="上一时间段" onClick={() => state.stepPeriod(-1)}>
            上一段
          </Button>
          <Button onClick={() => jump(new Date())}>今天</Button>
          <Button aria-label="下一时间段" onClick={() => state.stepPeriod(1)}>
            下一段
          </Button>
        </div>
        <JumpForm key={+state.anchor} date={state.anchor} onJump={jump} />
      </div>
    </MobileSheet>
  );
}

/**
 * `aria-checked` does more than speak: the `aria-checked:` classes take border and background from
 * it, so removing it would also remove the highlight.
 */
export function ViewSheet({ state, onClose }: SheetProps) {
  return (
    <MobileSheet title="选择视图" bottomSheet desktopDialog onClose={onClose}>
      <div role="radiogroup" aria-label="日历视图" className="grid grid-cols-3 gap-2">
        {CALENDAR_VIEWS.map(({ value, label, description }) => (
          // biome-ignore lint/a11y/useSemanticElements: a press closes the sheet, so arrow keys must not choose
          <button
            key={value}
            type="button"
            role="radio"
            aria-label={label}
            aria-description={description}
            aria-checked={value === state.view}
            className="relative flex flex-col items-center gap-1 rounded-lg border border-line p-3 transition-colors hover:bg-hover aria-checked:border-accent aria-checked:bg-accent-soft"
            onClick={() => {
              // A press on the current view closes the sheet too; `changeView` then gets the value
              // it already has.
              onClose();
              state.changeView(value);
            }}
          >
            <CalendarViewPreview mode={value} />
            <span className="font-medium">{label}</span>
            <span className="text-faint text-xs">{description}</span>
            {value === state.view && <Check size={14} className="absolute top-1.5 right-1.5 text-accent" />}
          </button>
        ))}
      </div>
    </MobileSheet>
  );
}
