/*
 * Lists the tasks without a date as buttons below the days, and draws nothing when there are none.
 * The ids come from the timeline, while each button reads its title and selection from the store
 * and opens its task there.
 */
import { Paged } from "@/core/ui";
import { useTasks, useTasksStore } from "../state/TasksProvider";

/** What has no place on the timeline yet. */
export const UndatedTasks = ({ todoIds }: { todoIds: number[] }) =>
  todoIds.length > 0 && (
    <section aria-label="无日期任务" className="flex max-h-[28%] shrink-0 flex-col px-3 pt-3">
      <h2 className="mb-2 font-semibold text-sm">无日期任务（{todoIds.length}）</h2>
      <div data-scroller className="flex min-h-0 flex-wrap gap-1.5 overflow-y-auto pb-1">
        <Paged items={todoIds}>{(shown) => shown.map((id) => <UndatedTask key={id} todoId={id} />)}</Paged>
      </div>
    </section>
  );

function UndatedTask({ todoId }: { todoId: number }) {
  const store = useTasksStore();
  const title = useTasks((state) => state.todosById.get(todoId)?.title);
  // For a button that isn't selected the attribute gets undefined and is left out, which also
  // turns off the accent classes that hang on `aria-current`.
  const isSelected = useTasks((state) => state.selectedTodoId === todoId);
  return (
    <button
      type="button"
      title={title}
      aria-current={isSelected || undefined}
      className="h-7 max-w-60 truncate rounded-md border border-line px-2 text-sm hover:border-line-strong hover:bg-hover aria-current:border-accent aria-current:bg-accent-soft max-md:h-11"
      onClick={() => store.openTodo(todoId)}
    >
      {title}
    </button>
  );
}
