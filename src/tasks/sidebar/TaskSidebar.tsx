/*
 * Stacks the navigation sections in one scrolling column, with the trash button fixed below it and
 * a handle for the width beside it. The context menu is mounted once here, outside the scrolling
 * column, and serves both lists and folders through the store.
 */
import { Trash2 } from "lucide-react";
import { ManagementToolbar, PaneResizer, useIsMobile, usePaneWidth } from "@/core/ui";
import { ToolbarAction } from "../list/toolbar/ToolbarAction";
import { useTasksStore } from "../state/TasksProvider";
import { CalendarSection } from "./CalendarSection";
import { ListSection } from "./ListSection";
import { SidebarMenu } from "./SidebarMenu";
import { SmartViewSection } from "./SmartViewSection";
import { TagSection } from "./TagSection";

/** The places of the task page, with the handle for its width. On phones the shell's drawer has them. */
export const TaskSidebar = () => !useIsMobile() && <Sidebar />;

/**
 * Separate from TaskSidebar so that these hooks do not run on phones; behind the check in one
 * component they would be called conditionally, which React forbids.
 */
function Sidebar() {
  const store = useTasksStore();
  // The one pane object both styles the aside and goes to PaneResizer, so that the handle changes
  // the width shown.
  const pane = usePaneWidth({
    prefKey: "todoSidebarWidth",
    defaultWidth: 208,
    minWidth: 176,
    maxWidth: 320,
    maxShare: 0.28,
    live: true,
  });
  return (
    <>
      <aside
        aria-label="待办导航"
        style={pane.style}
        className="flex shrink-0 flex-col border-line border-r bg-panel"
      >
        <div className="*:isolate min-h-0 flex-1 space-y-3 overflow-y-auto overflow-x-hidden px-2 py-2">
          <SmartViewSection />
          <ListSection />
          <CalendarSection />
          <TagSection />
        </div>
        <ManagementToolbar label="待办导航管理" className="flex border-line border-t p-2">
          <ToolbarAction icon={Trash2} label="回收站" onClick={store.openTrash} />
        </ManagementToolbar>
      </aside>
      <PaneResizer label="调整待办导航宽度" pane={pane} breakpoint="lg" />
      <SidebarMenu />
    </>
  );
}
