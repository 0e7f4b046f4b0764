/*
 * Draws the store's groups in order, sharing one allowance of rows among them. GroupedTasks works
 * out how many rows each group may draw, SectionGroup adds a drop target where the group belongs
 * to a section, and Group draws the heading and the rows. Folding is kept in the store as a set of
 * group keys, read by both the sharing and the headings.
 */
import { toggledSet } from "common/collections";
import { memo } from "react";
import { MoreRows } from "@/core/ui";
import { useSectionDropTarget } from "../drag/useDropTarget";
import { TODO_PAGE_SIZE } from "../rules/options";
import type { ShownGroup } from "../state/state";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { GroupHeading } from "./GroupHeading";
import { SectionActions } from "./SectionActions";
import { TaskRow } from "./TaskRow";
import { useRowsAtOnce } from "./useRowsAtOnce";

/** What changes beside a long group, such as a count, then has the browser paint none of its rows again. */
const PAINTED_APART = "isolate";

/** The list of tasks in its groups. */
export function GroupedTasks() {
  const store = useTasksStore();
  const groups = useTasks((state) => state.groups);
  const total = useTasks((state) => state.groupedTotal);
  const limit = useTasks((state) => state.todoLimit);
  const collapsed = useTasks((state) => state.collapsedGroups);
  const atOnce = useRowsAtOnce();
  // Counts down across the groups during this render, so their order matters. With 30 at once and
  // groups of 20, 15 and 10, they get 20, 10 and 0 rows.
  let rowsLeft = atOnce;
  return (
    <>
      {groups.map((group) => {
        const { key, label, sectionId, todoIds } = group;
        // A folded group uses up nothing: if the first of those three is folded, the others get 15
        // and 10.
        const rows = collapsed.has(key) ? 0 : Math.min(todoIds.length, rowsLeft);
        rowsLeft -= rows;
        // Only undefined means that there is no section to drop into. Null still gets a drop
        // target, though Group gives it no SectionActions.
        return sectionId === undefined ? (
          <section key={key} aria-label={label || undefined} className={PAINTED_APART}>
            <Group group={group} rows={rows} />
          </section>
        ) : (
          <SectionGroup key={key} group={group} rows={rows} sectionId={sectionId} />
        );
      })}
      {limit < total && limit < atOnce && (
        <MoreRows
          label="继续加载"
          lead="已显示 "
          shown={limit}
          total={total}
          onMore={() => store.setState({ todoLimit: Math.min(limit + TODO_PAGE_SIZE, total) })}
          show={(todoLimit) => store.setState({ todoLimit })}
        />
      )}
    </>
  );
}

interface GroupProps {
  group: ShownGroup;
  /** How many of its tasks to draw. */
  rows: number;
}

/** Takes dragged tasks into its section of the open list. */
const SectionGroup = ({ sectionId, ...props }: GroupProps & { sectionId: number | null }) => (
  <section aria-label={props.group.label} className={PAINTED_APART} {...useSectionDropTarget(sectionId)}>
    <Group {...props} />
  </section>
);

/**
 * With memo, a group is drawn again from above only if its record or its number of rows changes.
 */
const Group = memo(function Group({ group, rows }: GroupProps) {
  const { key, label, sectionId, todoIds } = group;
  const store = useTasksStore();
  // Selects a boolean for its own key, so folding another group leaves this one's result as it
  // was.
  const isOpen = useTasks((state) => !state.collapsedGroups.has(key));

  function toggle() {
    // Reads the set at the time of the click, which spares the group a subscription to all of it.
    store.setState({ collapsedGroups: toggledSet(store.getState().collapsedGroups, key) });
  }

  return (
    <>
      {label && (
        <GroupHeading label={label} count={todoIds.length} isOpen={isOpen} onToggle={toggle}>
          {sectionId && <SectionActions sectionId={sectionId} />}
        </GroupHeading>
      )}
      {todoIds.slice(0, rows).map((id) => (
        <TaskRow key={id} todoId={id} />
      ))}
    </>
  );
});
