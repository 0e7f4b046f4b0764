import { ChevronRight } from "lucide-react";
import { classes } from "@/core/ui";
import { TODO_PAGE_SIZE } from "../rules/options";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { MoreRows } from "./MoreRows";
import { TaskRow } from "./TaskRow";

/** The finished tasks of the view, folded away below the open ones except where they are all there is to see. */
export function CompletedTasks() {
  const count = useTasks((state) => state.completed.length);
  const isWholeView = useTasks((state) => state.smartView === "completed");
  if (count === 0) return null;
  return isWholeView ? <Rows count={count} /> : <CompletedPart count={count} />;
}

function CompletedPart({ count }: { count: number }) {
  const store = useTasksStore();
  const isOpen = useTasks((state) => state.completedExpanded);
  return (
    <section aria-label="已完成" className="not-first:mt-3">
      <button
        type="button"
        aria-expanded={isOpen}
        className="flex h-9 w-full items-center gap-1 border-line border-b pr-4 pl-1.5 text-left text-muted text-sm hover:text-ink focus-visible:-outline-offset-2 max-md:h-11 max-md:pl-0.5"
        onClick={() => store.setState({ completedExpanded: !isOpen })}
      >
        <span className="grid w-8 shrink-0 place-items-center max-md:w-11">
          <ChevronRight
            size={14}
            aria-hidden="true"
            className={classes("transition-transform", isOpen && "rotate-90")}
          />
        </span>
        <span className="flex-1 font-medium tabular-nums">已完成 ({count})</span>
        <span className="text-faint text-xs">{isOpen ? "收起" : "展开"}</span>
      </button>
      {isOpen && <Rows count={count} />}
    </section>
  );
}

function Rows({ count }: { count: number }) {
  const store = useTasksStore();
  const completed = useTasks((state) => state.completed);
  const limit = useTasks((state) => state.completedLimit);
  return (
    <>
      {completed.slice(0, limit).map(({ id }) => (
        <TaskRow key={id} todoId={id} />
      ))}
      {limit < count && (
        <MoreRows
          label="继续加载已完成任务"
          shown={limit}
          total={count}
          onMore={() => store.setState({ completedLimit: Math.min(limit + TODO_PAGE_SIZE, count) })}
        />
      )}
    </>
  );
}
