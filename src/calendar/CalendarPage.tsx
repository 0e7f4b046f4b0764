import { eachDayOfInterval } from "date-fns";
import { Settings } from "lucide-react";
import { useMemo, useState } from "react";
import { getViewRange } from "@/core/calendar";
import { useModuleStart } from "@/core/navigation";
import { Drawer, ManagementAction, ManagementToolbar, Notice } from "@/core/ui";
import { CalendarTimeline } from "./board/CalendarTimeline";
import { DateList } from "./board/DateList";
import { MonthGrid } from "./board/MonthGrid";
import { EventEditor } from "./editor/EventEditor";
import { UndoBar } from "./editor/UndoBar";
import { buildCalendarItems, indexByDay } from "./rules/items";
import { windowOf } from "./rules/periods";
import { CalendarNavigation } from "./side/CalendarNavigation";
import { DayInsightPanel } from "./side/DayInsightPanel";
import { useCalendarActions } from "./state/useCalendarActions";
import { useCalendarData } from "./state/useCalendarData";
import { useCalendarView } from "./state/useCalendarView";
import { useDeletedEvent } from "./state/useDeletedEvent";
import { CalendarHeader } from "./toolbar/CalendarHeader";
import { SettingsSheet } from "./toolbar/SettingsSheet";

export default function CalendarPage() {
  const state = useCalendarView();
  const { view, anchor, filters, focusDay } = state;
  const load = useCalendarData(getViewRange(anchor, view));
  const { data, refresh } = load;
  const actions = useCalendarActions(state, load);
  const [layer, setLayer] = useState<"settings" | "panel">();
  const [showInsights, setShowInsights] = useState(false);
  const { deletion, offerUndo, endUndo } = useDeletedEvent();

  useModuleStart(state.goToToday);

  const { days, getDayItems } = useMemo(() => {
    const window = windowOf(anchor, view);
    return {
      days: eachDayOfInterval(window),
      getDayItems: indexByDay(buildCalendarItems(data, filters, window), window),
    };
  }, [anchor, view, data, filters]);

  const board = { state, actions, days, getDayItems };
  const create = () => actions.openNewEventEditor(focusDay);
  const closeLayer = () => setLayer(undefined);
  const management = (
    <ManagementToolbar label="日历管理">
      <ManagementAction label="日历设置" active={layer === "settings"} onClick={() => setLayer("settings")}>
        <Settings size={16} />
      </ManagementAction>
    </ManagementToolbar>
  );

  return (
    <div className="flex h-full flex-col">
      <CalendarHeader
        state={state}
        management={management}
        onOpenPanel={() => setLayer("panel")}
        onCreate={create}
      />
      {deletion && (
        <UndoBar
          key={deletion.event.id}
          event={deletion.event}
          until={deletion.until}
          onRestored={() => {
            endUndo();
            refresh();
          }}
        />
      )}
      <div className="flex min-h-0 flex-1">
        <CalendarNavigation
          state={state}
          data={data}
          footer={management}
          className="w-[250px] shrink-0 border-line border-r max-xl:hidden"
        />
        <div aria-busy={load.isLoading} className="flex min-w-0 flex-1 flex-col">
          {load.error && (
            <Notice tone="warning" className="m-2" onRetry={refresh}>
              日历可能不是最新数据：{load.error}
            </Notice>
          )}
          {view === "list" ? (
            <DateList {...board} isLoading={load.isLoading} />
          ) : view === "month" ? (
            <MonthGrid {...board} />
          ) : (
            <CalendarTimeline {...board} />
          )}
        </div>
        {showInsights && <DayInsightPanel day={focusDay} items={getDayItems(focusDay)} actions={actions} />}
      </div>
      {layer === "panel" && (
        <Drawer side="left" aria-label="日历导航与筛选" className="w-80" onClose={closeLayer}>
          <CalendarNavigation
            state={{
              ...state,
              // The drawer lies over the day that it leads to.
              jumpToDate(date) {
                closeLayer();
                state.jumpToDate(date);
              },
            }}
            data={data}
            className="h-full"
          />
        </Drawer>
      )}
      {layer === "settings" && (
        <SettingsSheet
          state={state}
          load={load}
          showInsights={showInsights}
          onToggleInsights={() => setShowInsights(!showInsights)}
          onCreate={create}
          onClose={closeLayer}
        />
      )}
      {actions.editor && (
        <EventEditor
          key={actions.editor.edited?.id}
          {...actions.editor}
          events={data.events}
          onSaved={load.showSaved}
          onDeleted={(event) => {
            offerUndo(event);
            refresh();
          }}
          onClose={actions.closeEditor}
        />
      )}
    </div>
  );
}
