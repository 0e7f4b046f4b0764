import { priorityOf, quadrantOf } from "common/task-codes";
import type { Priority, Todo } from "common/tasks";
import { addDays } from "date-fns";
import { Ban, CircleCheck, Copy, Pin, PinOff, RotateCcw, Trash2 } from "lucide-react";
import type { ReactNode } from "react";
import { MenuItem, MenuSeparator, Select, useIsMobile } from "@/core/ui";
import { formatKeyCombo, type TodoShortcutAction } from "../palette/shortcuts";
import { ListPicker } from "../pickers/ListPicker";
import { formatDay } from "../rules/dates";
import { listChoices, listLabel } from "../rules/lists";
import { PRIORITY_OPTIONS } from "../rules/quadrants";
import { inOrder } from "../state/sidebar-order";
import { useTasks, useTasksStore } from "../state/TasksProvider";

const ICON = { size: 16, strokeWidth: 1.75 };

/** All that can be done with a task from outside its panel. */
export function TaskMenuItems({ todo }: { todo: Todo }) {
  const store = useTasksStore();
  const shortcuts = useTasks((state) => state.shortcuts);
  const isPhone = useIsMobile();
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

const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <div className="flex h-9 items-center gap-2 px-2 text-sm max-md:h-12">
    <span className="w-11 shrink-0 text-muted">{label}</span>
    <div className="min-w-0 flex-1">{children}</div>
  </div>
);

function PriorityChoice({ todo }: { todo: Todo }) {
  const store = useTasksStore();
  return (
    <Row label="优先级">
      <Select
        aria-label="优先级"
        className="text-sm! md:h-7!"
        value={priorityOf(todo.importance, todo.urgency)}
        onChange={({ target }) => {
          store.setState({ taskMenu: null });
          const priority = target.value as Priority;
          store.updateTodo(todo.id, { priority, ...quadrantOf(priority) });
        }}
      >
        {PRIORITY_OPTIONS.map(({ value, label, quadrant }) => (
          <option key={value} value={value}>
            {label} · {quadrant}
          </option>
        ))}
      </Select>
    </Row>
  );
}

const DAYS = [
  { name: "今天", label: "今天", days: 0 },
  { name: "明天", label: "明天", days: 1 },
  { name: "7天后", label: "7天后", days: 7 },
  { name: "清除日期", label: "无日期", days: null },
];

function DayChoice({ todo }: { todo: Todo }) {
  const store = useTasksStore();
  return (
    <div className="flex">
      {DAYS.map(({ name, label, days }) => (
        <button
          key={name}
          type="button"
          role="menuitem"
          className="h-8 flex-auto rounded-md px-1.5 text-sm outline-none hover:bg-hover focus-visible:bg-hover active:bg-pressed max-md:h-11"
          onClick={() => {
            const date = days === null ? null : formatDay(addDays(new Date(), days));
            store.setTodoDueDate(todo, date, label);
          }}
        >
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
  return (
    <Row label="清单">
      <ListPicker
        compact
        lists={listChoices(lists, todo.list_id)}
        folders={folders}
        currentListId={todo.list_id}
        label={listLabel(lists, todo.list_id)}
        onSelect={({ id }) => store.moveTodoToList(todo, id)}
      />
    </Row>
  );
}

/** For lists with sections: without a mouse a task cannot be dragged into one. */
function SectionChoice({ todo }: { todo: Todo }) {
  const store = useTasksStore();
  const all = useTasks((state) => state.sections);
  const sections = inOrder(all.filter((section) => section.list_id === todo.list_id));
  if (sections.length === 0 || todo.parent_id) return null;
  return (
    <Row label="分区">
      <Select
        aria-label="分区"
        className="text-sm! md:h-7!"
        value={todo.section_id ?? ""}
        onChange={({ target }) => {
          store.setState({ taskMenu: null });
          store.dropTodosOnSection(todo.id, target.value ? Number(target.value) : null);
        }}
      >
        <option value="">无分区</option>
        {sections.map(({ id, name }) => (
          <option key={id} value={id}>
            {name}
          </option>
        ))}
      </Select>
    </Row>
  );
}

function TagChoice({ todo }: { todo: Todo }) {
  const store = useTasksStore();
  const tags = useTasks((state) => state.todoTags);
  return (
    <Row label="加标签">
      <Select
        aria-label="加标签"
        className="text-sm! md:h-7!"
        value=""
        onChange={({ target }) => store.addTagToTodo(todo, target.value)}
      >
        <option value="" disabled>
          选择标签…
        </option>
        {tags.map(({ id, name }) => (
          <option key={id} value={name}>
            {name}
          </option>
        ))}
      </Select>
    </Row>
  );
}
