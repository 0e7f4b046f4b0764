/*
 * Draws the selected list as a row of columns that scrolls sideways. `boardColumns` sorts the
 * active tasks into sections, each column draws itself from the result, and a button for a new
 * section closes the row.
 */
import { Plus } from "lucide-react";
import { useMemo, useRef } from "react";
import { Button } from "@/core/ui";
import { useOpenTaskInView } from "../list/useOpenTaskInView";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { BoardColumn } from "./BoardColumn";
import { boardColumns } from "./board-columns";

/** The open list as columns of cards, one for each section. */
export default function Board() {
  const active = useTasks((state) => state.active);
  const sections = useTasks((state) => state.sections);
  const listId = useTasks((state) => state.selectedListId);
  const board = useRef<HTMLElement>(null);
  useOpenTaskInView(board);
  // Worked out again just when tasks, sections or the list change, not at every drawing.
  const columns = useMemo(() => boardColumns(active, sections, listId), [active, sections, listId]);
  return (
    <section
      ref={board}
      aria-label="看板"
      className="flex h-full gap-2 overflow-x-auto py-1 max-md:snap-x max-md:scroll-px-3 max-md:px-3"
    >
      {columns.map((column) => (
        <BoardColumn key={column.sectionId} {...column} />
      ))}
      <AddSection />
    </section>
  );
}

/**
 * The button creates nothing itself: it opens the view options with the section form unfolded.
 */
function AddSection() {
  const store = useTasksStore();
  // A selection that matches no entry in `lists` yields false as well, so the button is missing
  // there just as it is for a viewer.
  const mayAdd = useTasks(({ lists, selectedListId }) =>
    lists.some(({ id, access_role }) => id === selectedListId && access_role !== "viewer"),
  );
  return (
    mayAdd && (
      <Button
        kind="quiet"
        icon={<Plus size={14} aria-hidden="true" />}
        aria-label="+ 添加分区"
        className="mt-1"
        onClick={() => store.setState({ viewOptionsOpen: true, sectionFormOpen: true })}
      >
        添加分区
      </Button>
    )
  );
}
