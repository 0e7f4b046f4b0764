import { memo } from "react";
import { useSectionDropTarget } from "../drag/useDropTarget";
import { TODO_PAGE_SIZE } from "../rules/options";
import type { ShownGroup } from "../state/state";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { GroupHeading } from "./GroupHeading";
import { MoreRows } from "./MoreRows";
import { SectionActions } from "./SectionActions";
import { TaskRow } from "./TaskRow";

/** The list of tasks in its groups. */
export function GroupedTasks() {
  const store = useTasksStore();
  const groups = useTasks((state) => state.groups);
  const total = useTasks((state) => state.groupedTotal);
  const limit = useTasks((state) => state.todoLimit);
  return (
    <>
      {groups.map((group) =>
        group.sectionId === undefined ? (
          <section key={group.key} aria-label={group.label || undefined}>
            <Group group={group} />
          </section>
        ) : (
          <SectionGroup key={group.key} group={group} sectionId={group.sectionId} />
        ),
      )}
      {limit < total && (
        <MoreRows
          label="继续加载"
          shown={limit}
          total={total}
          onMore={() => store.setState({ todoLimit: Math.min(limit + TODO_PAGE_SIZE, total) })}
        />
      )}
    </>
  );
}

/** Takes dragged tasks into its section of the open list. */
const SectionGroup = ({ group, sectionId }: { group: ShownGroup; sectionId: number | null }) => (
  <section aria-label={group.label} className="not-first:mt-3" {...useSectionDropTarget(sectionId)}>
    <Group group={group} />
  </section>
);

const Group = memo(function Group({ group: { key, label, sectionId, todoIds } }: { group: ShownGroup }) {
  const store = useTasksStore();
  const isOpen = useTasks((state) => !state.collapsedGroups.has(key));

  function toggle() {
    const collapsedGroups = new Set(store.getState().collapsedGroups);
    if (!collapsedGroups.delete(key)) collapsedGroups.add(key);
    store.setState({ collapsedGroups });
  }

  return (
    <>
      {label && (
        <GroupHeading label={label} count={todoIds.length} isOpen={isOpen} onToggle={toggle}>
          {sectionId && <SectionActions sectionId={sectionId} />}
        </GroupHeading>
      )}
      {isOpen && todoIds.map((id) => <TaskRow key={id} todoId={id} />)}
    </>
  );
});
