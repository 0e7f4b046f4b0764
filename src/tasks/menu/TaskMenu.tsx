/*
 * Shows the menu of the task named in the store's `taskMenu`, as a sheet on phones and at the
 * stored position elsewhere. Closing sets that field to null, which takes the menu off the page.
 */
import type { Todo } from "common/tasks";
import { Menu, MobileSheet, useIsMobile } from "@/core/ui";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { TaskMenuItems } from "./TaskMenuItems";
import { useCloseOnMove } from "./useCloseOnMove";

/** The context menu of a task. Its code comes with the page, not `later`: the network may be gone by then. */
export const TaskMenu = () => useTasks((state) => state.taskMenu !== null) && <OpenTaskMenu />;

function OpenTaskMenu() {
  const menu = useTasks((state) => state.taskMenu);
  // Looked up by id at each change, so the menu shows the task as it is now.
  const todo = useTasks(({ taskMenu, todosById }) => todosById.get(taskMenu?.todoId ?? 0));
  const isPhone = useIsMobile();
  // The task may vanish while its menu is open; then nothing is drawn.
  if (!menu || !todo) return null;
  // The floating menu's key joins position and task, so a menu opened elsewhere is mounted afresh.
  return isPhone ? (
    <Sheet todo={todo} />
  ) : (
    <FloatingMenu key={`${menu.x} ${menu.y} ${todo.id}`} todo={todo} place={menu} />
  );
}

function useClose() {
  const store = useTasksStore();
  return () => store.setState({ taskMenu: null });
}

const Sheet = ({ todo }: { todo: Todo }) => (
  <MobileSheet title={todo.title} bottomSheet onClose={useClose()}>
    <div role="menu" aria-label={todo.title} className="-mx-2">
      <TaskMenuItems todo={todo} />
    </div>
  </MobileSheet>
);

function FloatingMenu({ todo, place }: { todo: Todo; place: { x: number; y: number } }) {
  const close = useClose();
  useCloseOnMove(true, close);
  return (
    <Menu anchor={place} label={todo.title} className="w-[220px]" onClose={close}>
      <p className="truncate px-2 py-1.5 text-faint text-xs" title={todo.title}>
        {todo.title}
      </p>
      <TaskMenuItems todo={todo} />
    </Menu>
  );
}
