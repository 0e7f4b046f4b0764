import { INBOX_NAME, splitCodes } from "common/task-codes";
import { ChevronRight } from "lucide-react";
import type { ReactNode } from "react";
import { api } from "@/core/api";
import { useLoad } from "@/core/async";
import { Button, Checkbox, classes } from "@/core/ui";
import type { ShownCalendar } from "../state/useCalendarData";
import type { CalendarViewState } from "../state/useCalendarView";
import { MiniMonth } from "./MiniMonth";

const ROW =
  "flex h-8 w-full items-center gap-2 rounded-md px-2 text-left text-sm transition-colors hover:bg-hover max-md:h-11";

const Choice = ({ isOn, onChoose, children }: { isOn: boolean; onChoose(): void; children: ReactNode }) => (
  <button
    type="button"
    aria-pressed={isOn}
    className={`${ROW} aria-pressed:bg-accent-soft aria-pressed:text-accent`}
    onClick={onChoose}
  >
    {children}
  </button>
);

const Group = (props: { title: string; open?: boolean; isFiltering?: boolean; children: ReactNode }) => (
  <details open={props.open} className="group">
    <summary className={`${ROW} text-muted`}>
      <ChevronRight size={14} className="transition-transform group-open:rotate-90" />
      {props.title}
      {props.isFiltering && <span className="size-1.5 rounded-full bg-accent" />}
    </summary>
    <div className="pl-3">{props.children}</div>
  </details>
);

const Note = ({ children }: { children: string }) => (
  <p className="px-2 py-1 text-faint text-xs">{children}</p>
);

interface NavigationProps {
  state: CalendarViewState;
  data: ShownCalendar;
  footer?: ReactNode;
  className?: string;
}

export function CalendarNavigation({ state, data, footer, className }: NavigationProps) {
  const { filter, toggle } = state;
  const { showEvents, showTodos, showHolidays, hiddenSources, tag, list } = state.filters;
  const { data: lists = [] } = useLoad("lists", () => api.todoLists.list());
  const inbox = lists.find(({ name }) => name === INBOX_NAME);
  const tags = [...new Set(data.todos.flatMap((todo) => splitCodes(todo.tags)))].sort();
  const sources = [...new Set(data.events.flatMap((event) => event.external_source || []))];
  const showsAll = showEvents && showTodos && showHolidays && hiddenSources.length === 0 && !tag && !list;
  const listChoice = (value: string) => ({
    isOn: list === value,
    onChoose: () => filter({ list: list === value ? "" : value }),
  });

  return (
    <aside aria-label="日历导航与筛选" className={classes("flex min-h-0 flex-col bg-panel", className)}>
      <div className="min-h-0 flex-1 overflow-y-auto p-2">
        <MiniMonth state={state} />
        <hr className="my-2 border-line" />
        <Choice isOn={showsAll} onChoose={state.showAll}>
          所有日程
          {showsAll && (
            <span aria-hidden className="ml-auto">
              ✓
            </span>
          )}
        </Choice>
        <Checkbox className={ROW} checked={showEvents} onChange={(showEvents) => filter({ showEvents })}>
          日程
        </Checkbox>
        <Checkbox className={ROW} checked={showTodos} onChange={() => toggle("showTodos")}>
          待办事项
        </Checkbox>
        <Group title="标签" isFiltering={tag !== ""}>
          <Choice isOn={!tag} onChoose={() => filter({ tag: "" })}>
            全部标签
          </Choice>
          {tags.length === 0 && <Note>当前时段没有带标签的待办</Note>}
          {tags.map((name) => (
            <Choice key={name} isOn={tag === name} onChoose={() => filter({ tag: tag === name ? "" : name })}>
              <span className="truncate"># {name}</span>
            </Choice>
          ))}
        </Group>
        <Group title="清单" isFiltering={list !== ""}>
          <Choice {...listChoice("")}>全部清单</Choice>
          <Choice {...listChoice(inbox ? `inbox,${inbox.id}` : "inbox")}>{INBOX_NAME}</Choice>
          {lists
            .filter((each) => each !== inbox)
            .map(({ id, name, color }) => (
              <Choice key={id} {...listChoice(String(id))}>
                <span aria-hidden style={{ color }}>
                  ●
                </span>
                <span className="truncate">{name}</span>
              </Choice>
            ))}
        </Group>
        {(tag || list) && (
          <p className="flex items-center justify-between pl-2 text-accent text-sm">
            正在筛选待办{" "}
            <Button kind="quiet" size="sm" onClick={() => filter({ tag: "", list: "" })}>
              清除
            </Button>
          </p>
        )}
        <Group title="日历订阅" open>
          {sources.map((source) => (
            <Checkbox
              key={source}
              className={ROW}
              checked={!hiddenSources.includes(source)}
              onChange={(isShown) =>
                filter({
                  hiddenSources: isShown
                    ? hiddenSources.filter((each) => each !== source)
                    : [...hiddenSources, source],
                })
              }
            >
              {source === "feishu" ? "飞书日历" : source}
            </Checkbox>
          ))}
          <Checkbox className={ROW} checked={showHolidays} onChange={() => toggle("showHolidays")}>
            巴西法定假日
          </Checkbox>
          {sources.length === 0 && <Note>外部日历可在连接器中配置</Note>}
        </Group>
        <hr className="my-2 border-line" />
        <Note>点击空白时段添加日程</Note>
        <Note>拖动本地日程调整时间</Note>
      </div>
      {footer && <div className="border-line border-t p-2">{footer}</div>}
    </aside>
  );
}
