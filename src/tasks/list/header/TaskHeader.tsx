/*
 * Draws the title, the count and the load state of the current view, and adds the view switcher
 * and quick add only where tasks can be added.
 */
import { ListViewSwitcher } from "../../board/ListViewSwitcher";
import { QuickAddForm } from "../../quick-add/QuickAddForm";
import { useQuickAdd } from "../../quick-add/useQuickAdd";
import { useTasks } from "../../state/TasksProvider";
import { LoadStatus } from "./LoadStatus";
import { pageTitle } from "./page-title";

/** What the list shows, and quick add. On phones the shell's bar has the title and a sheet the form. */
export function TaskHeader({ takesTasks }: { takesTasks: boolean }) {
  const title = useTasks(pageTitle);
  // The completed view counts finished tasks; other views, lists and tags count the active ones.
  const count = useTasks(({ smartView, active, completed }) =>
    smartView === "completed" ? `${completed.length} 个已完成` : `${active.length} 个待办`,
  );
  // Called even when takesTasks is false, since a hook can't depend on a condition.
  const quickAdd = useQuickAdd();
  return (
    <header className="@container relative z-10 shrink-0 px-3 pt-3 pb-2">
      <div className="mb-2.5 flex h-7 items-center gap-2.5 pl-2">
        <h1 className="truncate font-semibold text-xl">{title}</h1>
        <span className="shrink-0 pt-0.5 text-faint text-sm tabular-nums">{count}</span>
        <LoadStatus />
        {takesTasks && <ListViewSwitcher className="ml-auto print:hidden" />}
      </div>
      {takesTasks && <QuickAddForm {...quickAdd} />}
    </header>
  );
}
