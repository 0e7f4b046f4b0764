import { TodoDateAgenda } from "@/tasks/list/TodoDateAgenda";
import { TodoGroupSortControls } from "@/tasks/list/TodoGroupSortControls";
import { TodoTaskRow, type TodoTaskRowProps } from "@/tasks/list/TodoTaskRow";
import { ListPicker } from "@/tasks/pickers/ListPicker";
import { TagInput } from "@/tasks/pickers/TagInput";
import { formatDay } from "@/tasks/rules/dates";
import { DEFAULT_ROW_DETAILS } from "@/tasks/rules/options";
import { indexSubtasks, NO_SUBTASKS } from "@/tasks/rules/todo-tree";
import type { SortDirection, TodoGroupBy, TodoSortBy } from "@/tasks/rules/todoViewOptions";
import { readTodoSnapshot, writeTodoSnapshot } from "@/tasks/state/snapshot-store";
import { sampleEvent, sampleList, sampleTodo } from "@/tasks/testing";
import "@/index.css";
import type { Todo, TodoList } from "common/tasks";
import { addDays } from "date-fns";
import { memo, Profiler, StrictMode, useState } from "react";
import { createRoot } from "react-dom/client";
import { create } from "zustand";

/** The pieces of the task page on their own, in every state. What they report goes to `window.reports`. */
const reports: string[] = [];
Object.assign(window, { reports, readTodoSnapshot, writeTodoSnapshot });
const report = (what: string, ...details: unknown[]) => void reports.push([what, ...details].join(" "));

const day = (distance: number) => formatDay(addDays(new Date(), distance));
const LISTS = [
  sampleList({ id: 1, name: "收集箱" }),
  sampleList({ id: 2, name: "工作", color: "#3b82f6", folder_id: 1 }),
  sampleList({ id: 3, name: "家里的事", color: "#10b981" }),
  sampleList({ id: 4, name: "装修", color: "#f59e0b", access_role: "editor", owner_name: "林晓" }),
  sampleList({ id: 5, name: "公司公告", access_role: "viewer", owner_name: "王芳" }),
];
const FOLDERS = [{ id: 1, name: "项目", sort_order: 0 }];

const TODOS = [
  { title: "给客户回电话，确认合同里付款方式那一条", due_date: day(-2), importance: "high", urgency: "high" },
  { title: "准备季度复盘的材料", due_date: day(0), due_time: "15:30", importance: "high", list_id: 2 },
  { title: "取快递", due_date: day(0), urgency: "high", tags: "手动", reminder: "15m", repeat_rule: "daily" },
  {
    title: "整理发票和报销单，把上个月出差的住宿、交通和餐费按项目分开，再交给财务的同事核对一遍",
    due_date: day(9),
    tags: "飞书,工作/报销,财务,月底",
    list_id: 2,
    description: "电子发票在邮箱里",
  },
  { title: "换卧室的灯泡", list_id: 3, pinned: true, due_date: day(1) },
  { title: "选瓷砖", list_id: 4, assignee_id: 3, assignee_name: "林晓", location_trigger: "enter" },
  {
    title: "读完《漫长的余生》",
    tags: "云笔记,阅读",
    pending_sync: true,
    start_date: day(0),
    due_date: day(20),
  },
  { title: "交物业费", completed: true, due_date: day(-1) },
  { title: "筹备团建", due_date: day(5), list_id: 2 },
  { title: "订场地", parent_id: 9, completed: true, list_id: 2 },
  { title: "统计人数", parent_id: 9, due_date: day(2), list_id: 2 },
  { title: "收集忌口", parent_id: 11, list_id: 2 },
  { title: "公司年会通知", access_role: "viewer", list_id: 5 },
].map((fields, index) => sampleTodo({ id: index + 1, ...(fields as Partial<Todo>) }));

const STATES: Record<number, Partial<TodoTaskRowProps>> = {
  2: { isSelected: true },
  3: { isBatchSelected: true },
  5: { isDragTarget: true, dragInsertPosition: "after" },
  6: { isDragTarget: true, isNestTarget: true, dragInsertPosition: "before" },
};

const EVENTS = [
  sampleEvent({ id: 1, title: "产品评审", start_time: `${day(0)}T10:00`, end_time: `${day(0)}T11:30` }),
  sampleEvent({
    id: 2,
    title: "团队周会",
    start_time: `${day(-7)}T14:00`,
    repeat_rule: "weekly",
    completed: true,
  }),
  sampleEvent({ id: 3, title: "技术分享", start_time: `${day(1)}T19:00`, external_source: "feishu" }),
  sampleEvent({ id: 4, title: "休假", start_time: `${day(2)}T00:00`, all_day: true }),
];

interface TaskStore {
  todos: Todo[];
  families: Map<number, Todo[]>;
  renaming: number | null;
}

const useTasks = create<TaskStore>(() => ({ todos: TODOS, families: indexSubtasks(TODOS), renaming: null }));

function change(id: number, patch: Partial<Todo>) {
  useTasks.setState(({ todos: before, families }) => {
    const todos = before.map((todo) => (todo.id === id ? { ...todo, ...patch } : todo));
    return { todos, families: indexSubtasks(todos, families) };
  });
}

const HANDLERS = {
  onToggle: ({ id, completed }: Todo) => change(id, { completed: !completed }),
  onSelect: (_: unknown, todo: Todo) => report("select", todo.id),
  onKeyDown: (event: { key: string }, todo: Todo) => report("key", event.key, todo.id),
  onContextMenu: () => {},
  onStartRename: ({ id }: Todo) => useTasks.setState({ renaming: id }),
  onRename(title: string, { id }: Todo) {
    report("rename", title);
    useTasks.setState({ renaming: null });
    change(id, { title });
  },
  onCancelRename() {
    report("cancel");
    useTasks.setState({ renaming: null });
  },
  onDragStart: () => {},
  onDragEnd: () => {},
  onDragOverTask: () => {},
  onDropOnTask: () => {},
  onPromoteSubtask: (todo: Todo) => report("promote", todo.id),
  onAddSubtask: (title: string, todo: Todo) => report("add", title, todo.id),
  renderSubtask: (todo: Todo, depth: number) => <Row key={todo.id} todo={todo} depth={depth} />,
};

const Row = memo(function Row({ todo, depth }: { todo: Todo; depth?: number }) {
  const subtasks = useTasks(({ families }) => families.get(todo.id) ?? NO_SUBTASKS);
  const isRenaming = useTasks(({ renaming }) => renaming === todo.id);
  return (
    <Profiler id={`${todo.id}`} onRender={(id, phase) => phase === "update" && report("drawn", id)}>
      <TodoTaskRow
        {...HANDLERS}
        {...STATES[todo.id]}
        todo={todo}
        depth={depth}
        subtasks={subtasks}
        lists={LISTS}
        rowDetails={DEFAULT_ROW_DETAILS}
        isRenaming={isRenaming}
      />
    </Profiler>
  );
});

function Tags() {
  const [tags, setTags] = useState(["工作/周报"]);
  return (
    <form
      className="flex flex-col gap-3 p-4"
      onSubmit={(event) => {
        event.preventDefault();
        report("submit");
      }}
    >
      <TagInput tags={tags} suggestions={["工作", "工作/周报", "工资", "家", "旅行"]} onChange={setTags} />
      <TagInput size="sm" placeholder="添加标签" tags={[]} onChange={() => {}} />
    </form>
  );
}

function Controls() {
  const [groupBy, setGroupBy] = useState<TodoGroupBy>("default");
  const [sortBy, setSortBy] = useState<TodoSortBy>("due");
  const [direction, setDirection] = useState<SortDirection>("asc");
  return (
    <div className="w-80 p-4">
      <TodoGroupSortControls
        groupBy={groupBy}
        onGroupChange={setGroupBy}
        sortBy={sortBy}
        onSortChange={setSortBy}
        direction={direction}
        onDirectionChange={setDirection}
      />
    </div>
  );
}

function Gallery() {
  const top = useTasks(({ todos }) => todos).filter((todo) => !todo.parent_id);
  const onSelect = (list: TodoList) => report("list", list.name);
  const pane = new URLSearchParams(location.search).get("pane");
  return (
    <div className="h-full overflow-y-auto">
      {pane === "rows" && top.map((todo) => <Row key={todo.id} todo={todo} />)}
      {pane === "agenda" && (
        <TodoDateAgenda
          todos={top}
          events={EVENTS}
          view="week"
          query=""
          todoLimit={120}
          error="日程加载失败"
          onRetry={() => report("retry")}
          renderTodo={(todo) => <Row key={todo.id} todo={todo} />}
          onSelectEvent={(event) => report("event", event.title)}
        />
      )}
      {pane === "pickers" && (
        <>
          <Tags />
          <div className="flex items-center gap-4 p-4">
            <ListPicker lists={LISTS} folders={FOLDERS} currentListId={1} onSelect={onSelect} />
            <div className="w-40">
              <ListPicker
                lists={LISTS.slice(0, 1)}
                folders={[]}
                currentListId={1}
                label="收集箱"
                compact
                onSelect={onSelect}
              />
            </div>
            <ListPicker lists={LISTS} folders={FOLDERS} management onSelect={onSelect} />
          </div>
          <Controls />
        </>
      )}
    </div>
  );
}

document.documentElement.classList.toggle("dark", new URLSearchParams(location.search).has("dark"));
createRoot(document.getElementById("root") as HTMLElement).render(
  <StrictMode>
    <Gallery />
  </StrictMode>,
);
