import { withReadyMade } from "../quick-add/typed-lines";
import { useTasks, useTasksStore } from "../state/TasksProvider";

const EXAMPLE = "明天下午3点 交报告 #工作";

/** Shows those who have no tasks yet what quick add understands. */
export function FirstTask() {
  const store = useTasksStore();
  const isNew = useTasks((state) => state.loadState === "ready" && state.todos.length === 0);
  return (
    isNew && (
      <>
        <p>写下要做的事，日期、时间和标签会自动识别。试试这一句：</p>
        <button
          type="button"
          className="mt-3 inline-flex h-8 items-center rounded-md border border-line-strong px-3 text-accent transition-colors hover:bg-accent-soft max-md:h-11"
          onClick={() => {
            store.setState(({ quickAddText }) => ({
              quickAddText: withReadyMade(quickAddText, EXAMPLE, [EXAMPLE]),
            }));
            store.openQuickAdd();
          }}
        >
          {EXAMPLE}
        </button>
      </>
    )
  );
}
