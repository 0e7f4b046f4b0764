/*
 * Draws the calendar's settings as a sheet: switches for what is displayed, then shortcuts. No
 * setting is kept here; a switch shows a value from the calendar state or the parent and reports
 * the press back to its owner. Creating an event and asking the assistant close the sheet before
 * they run. Refreshing leaves it open, since the progress and the time of the last update stand
 * beside that button.
 */
import { toLocalDateText } from "common/days";
import { Flag, ListTodo, type LucideIcon, Moon, PanelRight, Plus, RefreshCw, Sparkles } from "lucide-react";
import { Link } from "react-router";
import { formatClock } from "@/core/format/dates";
import { askAssistant } from "@/core/navigation";
import { Button, MobileSheet, Switch, useIsMobile } from "@/core/ui";
import type { CalendarData } from "../state/useCalendarData";
import type { CalendarViewState } from "../state/useCalendarView";

interface ToggleProps {
  label: string;
  description: string;
  icon: LucideIcon;
  checked: boolean;
  /**
   * Carries no new value: the owner flips the one it holds.
   */
  onChange(): void;
}

/**
 * The name goes into `aria-label` as well, since the children mix it with the description.
 */
const CalendarSettingsToggle = ({ label, description, icon: Icon, checked, onChange }: ToggleProps) => (
  <Switch aria-label={label} checked={checked} onChange={onChange}>
    <span className="flex items-center gap-3">
      <Icon size={16} className="shrink-0 text-muted" />
      <span>
        <span className="block text-base">{label}</span>
        <span className="block text-faint text-xs">{description}</span>
      </span>
    </span>
  </Switch>
);

interface SettingsSheetProps {
  state: CalendarViewState;
  /**
   * Supplies the refresh, its busy flag and the time of the last update.
   */
  load: CalendarData;
  /**
   * Belongs to the parent, unlike the other switches, whose values lie in `state`. Its switch is
   * left out on mobile.
   */
  showInsights: boolean;
  onToggleInsights(): void;
  onCreate(): void;
  onClose(): void;
}

export function SettingsSheet({
  state,
  load,
  showInsights,
  onToggleInsights,
  onCreate,
  onClose,
}: SettingsSheetProps) {
  // The status line looks at `isLoading` first, so during a refresh the old time gives way to
  // 正在同步最新日程. After that, a missing `updatedAt` reads 尚未同步.
  const { isLoading, data, refresh } = load;
  // Gives back a handler instead of acting, so `closingFirst(onCreate)` can stand in the markup
  // without running during a render.
  const closingFirst = (action: () => void) => () => {
    // Closing comes first; with the two calls swapped, the action would start before the sheet had
    // been asked to go.
    onClose();
    action();
  };
  // Puts the focused day into the request as a local date and leaves subject and time open. The
  // text itself asks for the key facts to be confirmed before an event is created.
  const requestAiSchedule = () =>
    askAssistant(
      `请帮我在 ${toLocalDateText(state.focusDay)} 安排一个日程。我会继续告诉你主题和时间；先确认关键信息，再创建日程。`,
    );
  // `useIsMobile` is a hook called within this markup, so it has to run on every render: keep it
  // out of conditions, and put no early return above it.
  return (
    <MobileSheet title="日历设置" bottomSheet desktopDialog onClose={onClose}>
      <div className="flex flex-col gap-3">
        <h3 className="text-faint text-xs">显示内容</h3>
        {!useIsMobile() && (
          <CalendarSettingsToggle
            label="显示当日安排与空闲推荐"
            description="在侧栏查看日程摘要与可用时段"
            icon={PanelRight}
            checked={showInsights}
            onChange={onToggleInsights}
          />
        )}
        <CalendarSettingsToggle
          label="显示农历"
          description="在月历与时间轴中显示农历日期"
          icon={Moon}
          checked={state.showLunar}
          onChange={() => state.toggle("showLunar")}
        />
        <CalendarSettingsToggle
          label="显示待办"
          description="将待办事项一并显示在日历中"
          icon={ListTodo}
          checked={state.filters.showTodos}
          onChange={() => state.toggle("showTodos")}
        />
        <CalendarSettingsToggle
          label="显示巴西假日"
          description="标注巴西法定节假日"
          icon={Flag}
          checked={state.filters.showHolidays}
          onChange={() => state.toggle("showHolidays")}
        />
        <h3 className="border-line border-t pt-3 text-faint text-xs">快捷操作</h3>
        <div className="grid grid-cols-2 items-center gap-2">
          <Button icon={<Plus size={14} />} onClick={closingFirst(onCreate)}>
            新建日程
          </Button>
          <Button icon={<Sparkles size={14} />} onClick={closingFirst(requestAiSchedule)}>
            AI 排程
          </Button>
          <Button icon={<RefreshCw size={14} />} busy={isLoading} onClick={refresh}>
            {isLoading ? "刷新中…" : "刷新日历"}
          </Button>
          <p role="status" className="text-center text-faint text-sm">
            {isLoading
              ? "正在同步最新日程"
              : data.updatedAt
                ? `更新于 ${formatClock(new Date(data.updatedAt))}`
                : "尚未同步"}
          </p>
        </div>
        <Link
          to="/settings?tab=preferences&module=calendar"
          className="self-start text-accent text-sm hover:underline max-md:py-3"
        >
          更多日历设置
        </Link>
      </div>
    </MobileSheet>
  );
}
