import { toLocalDateText } from "common/days";
import { priorityOf, quadrantOf } from "common/task-codes";
import type { Priority, Todo } from "common/tasks";
import { addDays } from "date-fns";
import {
  Ban,
  CalendarOff,
  CalendarPlus,
  ChevronRight,
  CircleCheck,
  Columns3,
  Copy,
  Flag,
  FolderInput,
  Pin,
  PinOff,
  RotateCcw,
  Sun,
  Sunrise,
  Tag,
  Trash2,
} from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { MenuItem, MenuRow, MenuSeparator, Select, useIsMobile } from "@/core/ui";
import { formatKeyCombo, type TodoShortcutAction } from "../palette/shortcuts";
import { ListPicker } from "../pickers/ListPicker";

import { findInboxList, listChoices, listLabel } from "../rules/lists";
import { PRIORITY_OPTIONS, quadrantStyle } from "../rules/quadrants";
import { inOrder } from "../state/sidebar-order";
import { useTasks, useTasksStore } from "../state/TasksProvider";

const ICON = { size: 16, strokeWidth: 1.75 };

/** All that can be done with a task from outside its panel. */
export function TaskMenuItems({ todo }: { todo: Todo }) {
  // Actions are called on the store itself, while values that are drawn, such as the shortcuts,
  // come through useTasks so that a change draws the menu again.
  const store = useTasksStore();
  const shortcuts = useTasks((state) => state.shortcuts);
  const isPhone = useIsMobile();
  // Gives false on a phone, which leaves the hint out; elsewhere the user's present key in
  // readable form, so "mod+d" shows as "Ctrl/Cmd + D".
  const keysOf = (action: TodoShortcutAction) => !isPhone && formatKeyCombo(shortcuts[action]);

  /** Closes first: what the action says appears elsewhere. */
  const closing = (act: () => void) => () => {
    store.setState({ taskMenu: null });
    act();
  };

  return (
    <>
      <MenuItem
        icon={todo.completed ? <RotateCcw {...ICON} /> : <CircleCheck {...ICON} />}
        hint={keysOf("completeTask")}
        onSelect={closing(() => store.toggleTodoCompleted(todo.id))}
      >
        {todo.completed ? "恢复为待办" : "标记完成"}
      </MenuItem>
      <MenuItem
        icon={todo.abandoned ? <RotateCcw {...ICON} /> : <Ban {...ICON} />}
        onSelect={closing(() => store.toggleTodoAbandoned(todo))}
      >
        {todo.abandoned ? "恢复为待办" : "标记为不做"}
      </MenuItem>
      <MenuItem
        icon={todo.pinned ? <PinOff {...ICON} /> : <Pin {...ICON} />}
        onSelect={closing(() => store.toggleTodoPinned(todo))}
      >
        {todo.pinned ? "取消置顶" : "置顶任务"}
      </MenuItem>
      <PriorityChoice todo={todo} />
      <MenuSeparator />
      <DayChoice todo={todo} />
      <ListChoice todo={todo} />
      <SectionChoice todo={todo} />
      <TagChoice todo={todo} />
      <MenuSeparator />
      <MenuItem
        icon={<Copy {...ICON} />}
        hint={keysOf("copyTask")}
        onSelect={closing(() => store.duplicateTodo(todo.id))}
      >
        复制任务
      </MenuItem>
      <MenuItem
        danger
        icon={<Trash2 {...ICON} />}
        hint={keysOf("deleteTask")}
        onSelect={closing(() => store.deleteTodo(todo.id))}
      >
        删除任务
      </MenuItem>
    </>
  );
}

interface ChoiceProps {
  icon: ReactNode;
  label: string;
  /**
   * The present value together with the control that changes it.
   */
  children: ReactNode;
}

/** A line of the menu that opens further choices, with the present one at its end. */
const Choice = ({ icon, label, children }: ChoiceProps) => (
  <MenuRow className="relative flex h-8 items-center gap-2 rounded-md pr-1 pl-2 text-sm hover:bg-hover has-focus-visible:bg-hover max-md:h-11">
    <span className="shrink-0 text-muted">{icon}</span>
    <span className="shrink-0">{label}</span>
    <span className="flex min-w-0 flex-1 items-center justify-end gap-0.5 text-faint text-xs max-md:text-sm">
      {children}
      <ChevronRight size={14} aria-hidden="true" className="shrink-0" />
    </span>
  </MenuRow>
);

/**
 * The children are left out because SelectChoice makes them itself from value and options.
 */
interface SelectChoiceProps extends Omit<ChoiceProps, "children"> {
  /**
   * Must equal the value of one of the options: otherwise find gives undefined and the line ends
   * without a present choice.
   */
  value: string;
  /**
   * Whole attributes of an option, so a caller can also disable one, as TagChoice does. The value
   * serves as React key too and must not occur twice.
   */
  options: ComponentProps<"option">[];
  /**
   * Gets the text that the DOM holds; callers turn it back into their own type.
   */
  onChange(value: string): void;
}

/** The system's own list of choices, unseen over the whole line: every device has its way of showing it. */
const SelectChoice = ({ icon, label, value, options, onChange }: SelectChoiceProps) => (
  <Choice icon={icon} label={label}>
    <span aria-hidden="true" className="truncate">
      {options.find((option) => option.value === value)?.children}
    </span>
    <Select look="unseen" aria-label={label} value={value} onChange={({ target }) => onChange(target.value)}>
      {options.map((option) => (
        <option key={`${option.value}`} {...option} />
      ))}
    </Select>
  </Choice>
);

/**
 * Priority is shown from importance and urgency by priorityOf and written back through quadrantOf,
 * so the two functions have to agree with each other.
 */
function PriorityChoice({ todo }: { todo: Todo }) {
  const store = useTasksStore();
  return (
    <SelectChoice
      icon={<Flag {...ICON} color={quadrantStyle(todo.importance, todo.urgency).color} />}
      label="优先级"
      value={priorityOf(todo.importance, todo.urgency)}
      options={PRIORITY_OPTIONS.map(({ value, label, quadrant }) => ({
        value,
        children: `${label} · ${quadrant}`,
      }))}
      onChange={(value) => {
        store.setState({ taskMenu: null });
        // The select can only give back a value listed from PRIORITY_OPTIONS, so the cast restores
        // the type that was lost on the way through the DOM.
        const priority = value as Priority;
        // The flag and the shown value are read from importance and urgency, so the fields of
        // quadrantOf go into the same update as the priority.
        store.updateTodo(todo.id, { priority, ...quadrantOf(priority) });
      }}
    />
  );
}

/**
 * Days counted from today. 0 is a real distance and null means no date, which is why the click
 * handler compares with null instead of testing for a falsy value.
 */
const DAYS = [
  { name: "今天", icon: Sun, days: 0 },
  { name: "明天", icon: Sunrise, days: 1 },
  { name: "7天后", icon: CalendarPlus, days: 7 },
  { name: "清除日期", icon: CalendarOff, days: null },
];

/**
 * The date is worked out at the click, so a menu left open past midnight counts from the new day.
 * Clicked on 30 January, the entry with 7 days gives 6 February.
 */
function DayChoice({ todo }: { todo: Todo }) {
  const store = useTasksStore();
  return (
    <div className="grid grid-cols-4">
      {DAYS.map(({ name, icon: Icon, days }) => (
        <button
          key={name}
          type="button"
          role="menuitem"
          className="flex h-13 flex-col items-center justify-center gap-1 whitespace-nowrap rounded-md text-xs outline-none hover:bg-hover focus-visible:bg-hover active:bg-pressed max-md:h-15 max-md:text-sm"
          onClick={() =>
            days === null
              ? store.setTodoDueDate(todo, null, "无日期")
              : store.setTodoDueDate(todo, toLocalDateText(addDays(new Date(), days)), name)
          }
        >
          <Icon {...ICON} aria-hidden="true" className="text-muted" />
          {name}
        </button>
      ))}
    </div>
  );
}

function ListChoice({ todo }: { todo: Todo }) {
  const store = useTasksStore();
  const lists = useTasks((state) => state.lists);
  const folders = useTasks((state) => state.folders);
  // A task without a list_id counts as lying in the inbox, so the inbox is marked as current; if
  // the lists hold none, nothing is given as current.
  return (
    <Choice icon={<FolderInput {...ICON} />} label="清单">
      <ListPicker
        lists={listChoices(lists, todo.list_id)}
        folders={folders}
        currentListId={todo.list_id ?? findInboxList(lists)?.id}
        label={listLabel(lists, todo.list_id)}
        onSelect={({ id }) => store.moveTodoToList(todo, id)}
      />
    </Choice>
  );
}

/** For lists with sections: without a mouse a task cannot be dragged into one. */
function SectionChoice({ todo }: { todo: Todo }) {
  const store = useTasksStore();
  const all = useTasks((state) => state.sections);
  // The comparison is strict: a task whose list_id is null matches only sections whose list_id is
  // null too.
  const sections = inOrder(all.filter((section) => section.list_id === todo.list_id));
  // Must stay below the hooks, which React needs in the same number and order on every render. A
  // task with a parent gets no section of its own here.
  if (sections.length === 0 || todo.parent_id) return null;
  return (
    <SelectChoice
      icon={<Columns3 {...ICON} />}
      label="分区"
      value={`${todo.section_id ?? ""}`}
      options={[
        { value: "", children: "无分区" },
        ...sections.map(({ id, name }) => ({ value: `${id}`, children: name })),
      ]}
      onChange={(value) => {
        store.setState({ taskMenu: null });
        // Number turns the option's text back into an id, "12" into 12. What gives 0 or NaN
        // becomes null, which stands for no section, so 0 cannot serve as a section id.
        store.dropTodosOnSection(todo.id, Number(value) || null);
      }}
    />
  );
}

/**
 * Only adds tags. The select's value is fixed, so it shows the prompt again after a choice, and
 * the prompt is disabled so that it cannot be picked as a tag. While the tags are null the prompt
 * is the only option.
 */
function TagChoice({ todo }: { todo: Todo }) {
  const store = useTasksStore();
  const tags = useTasks((state) => state.todoTags);
  return (
    <SelectChoice
      icon={<Tag {...ICON} />}
      label="加标签"
      value=""
      options={[
        { value: "", children: "选择标签…", disabled: true },
        ...(tags ?? []).map(({ name }) => ({ value: name, children: name })),
      ]}
      onChange={(name) => store.addTagToTodo(todo, name)}
    />
  );
}
