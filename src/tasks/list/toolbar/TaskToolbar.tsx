/*
 * Switches the foot of the list between its everyday buttons and the batch actions. The store
 * holds both the selection mode and whether the view options are open, so other parts of the page
 * can change them too. Phones swap the buttons for the batch actions, while wider screens keep the
 * options button beside them.
 */
import { ListChecks, Settings2, Trash2 } from "lucide-react";
import { Suspense, useRef } from "react";
import { later, ManagementToolbar, useIsMobile } from "@/core/ui";
import { useTasks, useTasksStore } from "../../state/TasksProvider";
import { PendingSync } from "../../sync/PendingSync";
import { BatchActions } from "./BatchActions";
import { ToolbarAction } from "./ToolbarAction";

/**
 * Loaded on first opening; until it arrives, Suspense shows nothing in its place.
 */
const ViewOptions = later(() => import("./ViewOptions"));

/** The foot of the list: how it is shown, and what can be done with the selected tasks. */
export function TaskToolbar() {
  const store = useTasksStore();
  const isPhone = useIsMobile();
  // Either is enough: phones can enter the mode with nothing selected, and a selection made
  // elsewhere brings up the actions without the flag.
  const isSelecting = useTasks((state) => state.isSelecting || state.batchSelection.size > 0);
  const isOpen = useTasks((state) => state.viewOptionsOpen);
  // Gives the options panel the button it is anchored to.
  const opener = useRef<HTMLButtonElement>(null);
  return (
    <ManagementToolbar
      label="待办管理"
      className="@container flex shrink-0 items-center border-line border-t px-2 py-2 max-md:px-1 max-md:py-0"
    >
      {!(isPhone && isSelecting) && (
        <ToolbarAction
          ref={opener}
          icon={Settings2}
          label="分组与排序"
          text={isSelecting ? "" : undefined}
          crowded={isSelecting}
          active={isOpen || undefined}
          aria-expanded={isOpen}
          onClick={() => store.setState({ viewOptionsOpen: !isOpen, sectionFormOpen: false })}
        />
      )}
      {isPhone && !isSelecting && (
        <>
          <ToolbarAction
            icon={ListChecks}
            label="选择多个任务"
            text="多选"
            onClick={() => store.setState({ isSelecting: true })}
          />
          <ToolbarAction icon={Trash2} label="回收站" onClick={store.openTrash} />
          <PendingSync />
        </>
      )}
      {isSelecting && <BatchActions />}
      {isOpen && (
        <Suspense>
          <ViewOptions anchor={opener} />
        </Suspense>
      )}
    </ManagementToolbar>
  );
}
