/*
 * Draws the calendar's top bar and keeps one piece of state of its own: which sheet lies open. The
 * date and the view come from the `CalendarViewState` handed in. The arrows and 今天 call it
 * directly, while the title and the view button open a sheet that then changes the same state.
 * Creating an event and opening the side panel are left to the parent's callbacks.
 */
import { CalendarDays, ChevronDown, ChevronLeft, ChevronRight, PanelLeft, Plus } from "lucide-react";
import { type ReactNode, useState } from "react";
import { CALENDAR_VIEWS } from "@/core/calendar";
import { formatDate } from "@/core/format/dates";
import { Button, IconButton } from "@/core/ui";
import { periodTitle } from "../rules/periods";
import type { CalendarViewState } from "../state/useCalendarView";
import { DateSheet, ViewSheet } from "./sheets";

interface CalendarHeaderProps {
  state: CalendarViewState;
  /** Stands here where the window has no room for the side panel. */
  management: ReactNode;
  /**
   * Reached from the panel button, which is hidden from the `xl` width upwards.
   */
  onOpenPanel(): void;
  /**
   * Reached from the plus button, which is hidden below the `md` width.
   */
  onCreate(): void;
}

export function CalendarHeader({ state, management, onOpenPanel, onCreate }: CalendarHeaderProps) {
  const { view, anchor } = state;
  // One value for both sheets, so they cannot be open together; undefined means neither.
  const [sheet, setSheet] = useState<"date" | "view">();
  const close = () => setSheet(undefined);
  // Serves the tooltip and the spoken label. The visible text is made from `anchor` instead: for 3
  // March 2025 it is 2025年3月 in the month, five-day and week views, and 3月3日 in the others.
  const title = periodTitle(anchor, view);
  // A view needs an entry in `CALENDAR_VIEWS` to have a name here: the button's text and its
  // spoken label both rest on this lookup.
  const viewLabel = CALENDAR_VIEWS.find(({ value }) => value === view)?.label;
  return (
    <header className="flex h-[54px] shrink-0 items-center gap-1 border-line border-b px-2 md:h-12 md:gap-2">
      <h1 className="sr-only">日历</h1>
      <IconButton label="日历导航与筛选" className="xl:hidden" onClick={onOpenPanel}>
        <PanelLeft size={18} />
      </IconButton>
      <button
        type="button"
        aria-label={`选择日期，${title}`}
        title={title}
        className="mr-auto flex h-9 items-center gap-2 whitespace-nowrap rounded-md px-2 font-semibold text-xl transition-colors hover:bg-hover max-md:h-11"
        onClick={() => setSheet("date")}
      >
        <CalendarDays size={18} className="text-muted" />
        {formatDate(anchor, ["month", "five-day", "week"].includes(view) ? "yyyy年M月" : "M月d日")}
      </button>
      <IconButton label="添加日程" title="新建日程" className="max-md:hidden" onClick={onCreate}>
        <Plus size={18} />
      </IconButton>
      <Button aria-label={`选择视图，当前${viewLabel}视图`} onClick={() => setSheet("view")}>
        {viewLabel}
        <ChevronDown size={14} />
      </Button>
      <div className="flex items-center max-md:hidden">
        <IconButton label="上一段日程" onClick={() => state.stepPeriod(-1)}>
          <ChevronLeft size={18} />
        </IconButton>
        <Button kind="quiet" aria-label="回到今天" onClick={state.goToToday}>
          今天
        </Button>
        <IconButton label="下一段日程" onClick={() => state.stepPeriod(1)}>
          <ChevronRight size={18} />
        </IconButton>
      </div>
      <div className="xl:hidden">{management}</div>
      {sheet === "date" && <DateSheet state={state} onClose={close} />}
      {sheet === "view" && <ViewSheet state={state} onClose={close} />}
    </header>
  );
}
