/*
 * Lists the completed tasks in one of two forms: bare rows in the "completed" view, otherwise a
 * section that folds. Both end in Rows, which draws up to completedLimit tasks and offers more.
 * The fold and the limit live in the store, so they outlast these components.
 */
import { MoreRows } from "@/core/ui";
import { TODO_PAGE_SIZE } from "../rules/options";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { GroupHeading } from "./GroupHeading";
import { TaskRow } from "./TaskRow";

/** The finished tasks of the view, folded away below the open ones except where they are all there is to see. */
export function CompletedTasks() {
  // Selects the number and not the array, so a change that leaves the count alone does not draw
  // the heading again.
  const count = useTasks((state) => state.completed.length);
  const isWholeView = useTasks((state) => state.smartView === "completed");
  if (count === 0) return null;
  return isWholeView ? <Rows count={count} /> : <CompletedPart count={count} />;
}

function CompletedPart({ count }: { count: number }) {
  const store = useTasksStore();
  const isOpen = useTasks((state) => state.completedExpanded);
  return (
    <section aria-label="已完成">
      <GroupHeading
        label={`已完成 (${count})`}
        hint={isOpen ? "收起" : "展开"}
        isOpen={isOpen}
        onToggle={() => store.setState({ completedExpanded: !isOpen })}
      />
      {isOpen && <Rows count={count} />}
    </section>
  );
}

/**
 * Subscribes to the tasks themselves, which a folded section avoids by not mounting this. With a
 * limit of 50 and a count of 60, 50 rows and MoreRows are drawn; loading more never raises the
 * limit above 60.
 */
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
