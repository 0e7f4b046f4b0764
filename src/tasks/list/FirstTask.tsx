import { withReadyMade } from "../quick-add/typed-lines";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { agendaView } from "./agenda-view";

/** Shows those who have no tasks yet what quick add understands. */
export function FirstTask() {
  const store = useTasksStore();
  // The task has to appear in the list that suggests it.
  const example = useTasks((state) =>
    agendaView(state) === "today" ? "今天 交报告 #工作" : "明天下午3点 交报告 #工作",
  );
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
              quickAddText: withReadyMade(quickAddText, example, [example]),
            }));
            store.openQuickAdd();
          }}
        >
          {example}
        </button>
      </>
    )
  );
}
