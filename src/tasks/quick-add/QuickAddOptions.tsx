import { toLocalDateText } from "common/days";
import { INBOX_NAME, priorityOf, quadrantOf } from "common/task-codes";
import type { Level } from "common/tasks";
import { addDays } from "date-fns";
import { classes, MomentField, Select, useIsMobile } from "@/core/ui";
import { TaskTemplates } from "../palette/TaskTemplates";
import { TagInput } from "../pickers/TagInput";

import { isInboxList } from "../rules/lists";
import { PRIORITY_OPTIONS } from "../rules/quadrants";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { quickAddTarget } from "./new-task";

const dayFromNow = (days: number) => toLocalDateText(addDays(new Date(), days));

/** All that can be said about a new task without typing it. */
export default function QuickAddOptions() {
  const isPhone = useIsMobile();
  return (
    <div className="@container flex flex-col gap-2.5 p-3 max-md:px-0">
      <DateChoice />
      <div className="grid grid-cols-[1.1fr_1.7fr_0.9fr_0.9fr] gap-2 @max-xl:grid-cols-2 @max-xl:[&>:nth-child(-n+2)]:col-span-2">
        <ListChoice />
        <PriorityChoices />
      </div>
      <TagChoice />
      {!isPhone && <TaskTemplates />}
      <Hint />
    </div>
  );
}

function DateChoice() {
  const store = useTasksStore();
  const date = useTasks((state) => state.quickAddDate);
  const isSet = useTasks((state) => state.quickAddDateSet);
  const choose = (quickAddDate: string) => store.setState({ quickAddDate, quickAddDateSet: true });
  const choices = [
    { label: "今天", value: dayFromNow(0) },
    { label: "明天", value: dayFromNow(1) },
    { label: "7天后", value: dayFromNow(7) },
    { label: "无日期", value: "" },
  ];
  return (
    <div className="flex flex-wrap items-center gap-1">
      <MomentField
        type="date"
        label="日期"
        className="mr-1 w-40 @max-md:mr-0 @max-md:mb-1 @max-md:w-full"
        value={date}
        onChange={choose}
      />
      {choices.map(({ label, value }) => (
        <button
          key={label}
          type="button"
          aria-pressed={isSet && date === value}
          className={classes(
            "h-8 rounded-md px-2.5 text-sm transition-colors active:bg-pressed max-md:h-11 @max-md:flex-1",
            isSet && date === value ? "bg-accent-soft text-accent" : "text-muted hover:bg-hover",
          )}
          onClick={() => choose(value)}
        >
          {label}
        </button>
      ))}
    </div>
  );
}

function ListChoice() {
  const store = useTasksStore();
  const lists = useTasks((state) => state.lists);
  const listId = useTasks((state) => state.quickAddListId);
  return (
    <Select
      aria-label="清单"
      value={listId ?? ""}
      onChange={({ target }) =>
        store.setState({ quickAddListId: target.value ? Number(target.value) : null })
      }
    >
      <option value="">收集箱（默认）</option>
      {lists
        .filter((list) => !isInboxList(list))
        .map(({ id, name }) => (
          <option key={id} value={id}>
            {name}
          </option>
        ))}
    </Select>
  );
}

function PriorityChoices() {
  const store = useTasksStore();
  const importance = useTasks((state) => state.quickAddImportance);
  const urgency = useTasks((state) => state.quickAddUrgency);
  return (
    <>
      <Select
        aria-label="优先级"
        title="四级优先级快捷映射，仍可单独调整重要/紧急"
        value={priorityOf(importance, urgency)}
        onChange={({ target }) => {
          const chosen = quadrantOf(target.value);
          store.setState({ quickAddImportance: chosen.importance, quickAddUrgency: chosen.urgency });
        }}
      >
        {PRIORITY_OPTIONS.map(({ value, label, quadrant }) => (
          <option key={value} value={value}>
            优先级 {label} · {quadrant}
          </option>
        ))}
      </Select>
      <Select
        aria-label="重要程度"
        value={importance}
        onChange={({ target }) => store.setState({ quickAddImportance: target.value as Level })}
      >
        <option value="high">重要</option>
        <option value="low">不重要</option>
      </Select>
      <Select
        aria-label="紧急程度"
        value={urgency}
        onChange={({ target }) => store.setState({ quickAddUrgency: target.value as Level })}
      >
        <option value="high">紧急</option>
        <option value="low">不紧急</option>
      </Select>
    </>
  );
}

function TagChoice() {
  const store = useTasksStore();
  const tags = useTasks((state) => state.quickAddTags);
  const known = useTasks((state) => state.todoTags);
  return (
    <TagInput
      size="sm"
      placeholder="添加标签"
      tags={tags}
      suggestions={known?.map(({ name }) => name)}
      onChange={(quickAddTags) => store.setState({ quickAddTags })}
    />
  );
}

function Hint() {
  const target = useTasks((state) => {
    const list = quickAddTarget(state);
    return list && !isInboxList(list) ? list.name : INBOX_NAME;
  });
  return <p className="text-faint text-xs">将添加到「{target}」；支持自然语言日期和 #标签，按 Enter 创建</p>;
}
