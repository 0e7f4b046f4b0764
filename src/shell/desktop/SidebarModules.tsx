/*
 * Shows the desktop modules in groups and lets the user drag them into another order. Order and
 * hidden modules come from preferences as JSON text and pass through orderModules and then
 * groupModules at each render. During a drag the list keeps which entry is held and which one lies
 * under the pointer, and each entry reports its drag events back by module key. A drop writes the
 * new order to the preferences, from where it returns as the next rendering.
 */
import { GripVertical } from "lucide-react";
import { Fragment, useState } from "react";
import { Link, useLocation } from "react-router";
import { DESKTOP_NAV_MODULES, moduleAtPath, type NavModule, TO_START } from "@/core/navigation";
import { usePreferences } from "@/core/preferences";
import { classes } from "@/core/ui";
import { useEntryPrefetch } from "../prefetch/timed-prefetch";
import { groupModules, moveKey, orderModules } from "./module-groups";

export function SidebarModules({ collapsed }: { collapsed: boolean }) {
  const { loadedFromServer, getPref, editPrefs, retrySync } = usePreferences();
  const [dragged, setDragged] = useState<string>();
  const [over, setOver] = useState<string>();
  // Entries are matched with this by identity, which works because ordering and grouping pass the
  // module objects on without copying them.
  const current = moduleAtPath(DESKTOP_NAV_MODULES, useLocation().pathname);
  const ordered = orderModules(DESKTOP_NAV_MODULES, getPref("sidebarModuleOrder", "[]"));
  const groups = groupModules(ordered, getPref("sidebarHiddenModules", "[]"));

  // Runs after a drop and at the browser's dragend, so a drag that is cancelled or ends elsewhere
  // leaves no entry faded or outlined.
  function endDrag() {
    setDragged(undefined);
    setOver(undefined);
  }

  function drop(moved: string | undefined, target: string) {
    editPrefs((read): Record<string, string> => {
      // Starts from the order that `read` gives at the time of the edit, not from the one
      // rendered. Hidden modules are still in this list, so they keep their places for when they
      // are shown again.
      const keys = orderModules(DESKTOP_NAV_MODULES, read("sidebarModuleOrder")).map(({ key }) => key);
      // The moved key takes the target's index: with a, b, c, d, dropping a on c gives b, c, a, d,
      // and dropping d on b gives a, d, b, c. A drop on itself or of an unknown key gives nothing,
      // and the edit is then empty. Groups keep their own order, so a drop on another group's
      // entry never moves a module into that group.
      const moves = moved && moveKey(keys, moved, target);
      return moves ? { sidebarModuleOrder: JSON.stringify(moves) } : {};
    });
    retrySync();
    endDrag();
  }

  return (
    <nav
      aria-label="功能导航"
      className={classes(
        "min-h-0 flex-1 overflow-y-auto overflow-x-hidden border-line border-b pb-2",
        collapsed ? "px-3 [scrollbar-width:none]" : "px-2",
      )}
    >
      {groups.map(({ label, modules }, index) => (
        <Fragment key={label}>
          {index > 0 && (collapsed || groups[index - 1]?.label !== "Agent") && (
            <hr className={classes("border-line", collapsed ? "mx-1 my-1.5" : "mx-3 my-1.5")} />
          )}
          {!collapsed && label !== "Agent" && (
            <h2 className="truncate px-3 pt-2 pb-1 text-faint text-xs [hr+&]:pt-0.5">{label}</h2>
          )}
          {modules.map((module) => (
            <Entry
              key={module.key}
              module={module}
              collapsed={collapsed}
              active={module === current}
              dragged={module.key === dragged}
              target={module.key === over && module.key !== dragged}
              takesDrop={dragged !== undefined && loadedFromServer}
              onDragStart={setDragged}
              onDragOver={setOver}
              onDrop={(moved) => drop(moved || dragged, module.key)}
              onDragEnd={endDrag}
            />
          ))}
        </Fragment>
      ))}
    </nav>
  );
}

interface EntryProps {
  module: NavModule;
  collapsed: boolean;
  active: boolean;
  dragged: boolean;
  /** The dragged entry would land here. */
  target: boolean;
  /** Only while an entry is dragged, and the stored order is known. A task or a file has no place here. */
  takesDrop: boolean;
  onDragStart(key: string): void;
  /**
   * Undefined when the pointer leaves the entry.
   */
  onDragOver(key: string | undefined): void;
  /**
   * Gets the dropped text, which may be empty; the list then falls back on the key it noted at the
   * start of the drag.
   */
  onDrop(moved: string): void;
  onDragEnd(): void;
}

function Entry({ module, collapsed, active, dragged, target, takesDrop, ...drag }: EntryProps) {
  const { key, label, to, icon: Icon } = module;
  const prefetch = useEntryPrefetch();
  return (
    <Link
      to={to}
      state={TO_START}
      title={collapsed ? label : "拖拽调整目录位置"}
      aria-label={label}
      aria-current={active ? "page" : undefined}
      {...prefetch(key)}
      draggable={!collapsed}
      onDragStart={(event) => {
        event.dataTransfer.effectAllowed = "move";
        event.dataTransfer.setData("text/plain", key);
        drag.onDragStart(key);
      }}
      onDragOver={(event) => {
        // Without preventDefault the browser refuses the drop, so returning early is what turns
        // foreign drags away.
        if (!takesDrop) return;
        event.preventDefault();
        event.dataTransfer.dropEffect = "move";
        drag.onDragOver(key);
      }}
      onDragLeave={() => drag.onDragOver(undefined)}
      onDrop={(event) => {
        // Keeps the browser from handling the dropped text itself, such as by opening it.
        event.preventDefault();
        drag.onDrop(event.dataTransfer.getData("text/plain"));
      }}
      onDragEnd={drag.onDragEnd}
      className={classes(
        "group relative flex h-8 items-center rounded-md text-sm outline-offset-[-2px] transition-colors",
        collapsed ? "justify-center" : "gap-2 pr-2 pl-3",
        active
          ? "bg-accent-soft font-medium text-accent"
          : "text-muted hover:bg-hover hover:text-ink active:bg-pressed",
        dragged && "opacity-40",
        target && "outline-1 outline-accent outline-solid",
      )}
    >
      {active && <span className="-left-px absolute h-4 w-[3px] rounded-full bg-accent" />}
      {!collapsed && (
        <GripVertical
          size={12}
          className="absolute left-0 text-faint opacity-0 transition-opacity group-hover:opacity-100"
        />
      )}
      <Icon size={16} strokeWidth={active ? 2 : 1.75} className="shrink-0" />
      {!collapsed && <span className="truncate">{label}</span>}
    </Link>
  );
}
