/*
 * Lays out the desktop sidebar from top to bottom: profile, modules, search, version control and
 * tools. Whether it is collapsed is a stored preference, read here once and passed down to each
 * part, and the tools' toggle writes it back. The width is separate state inside the frame, so
 * folding and dragging do not touch each other. Profile and search only report clicks to the
 * caller.
 */
import { ChevronRight } from "lucide-react";
import type { ReactNode } from "react";
import { usePreferences } from "@/core/preferences";
import { useAuth } from "@/core/session";
import { classes, PaneResizer, UserAvatar, usePaneWidth } from "@/core/ui";
import { VersionUpdateControl } from "@/core/updates/VersionUpdateControl";
import { SidebarModules } from "./SidebarModules";
import { SidebarSearch } from "./SidebarSearch";
import { SidebarTools } from "./SidebarTools";

/**
 * Pixels, like the pane's width, since both go into the same inline style.
 */
const COLLAPSED_WIDTH = 64;

/**
 * The default equals the minimum, so an untouched sidebar can only be dragged wider, up to twice
 * its width.
 */
const useSidebarWidth = () =>
  usePaneWidth({ prefKey: "sidebarWidth", defaultWidth: 160, minWidth: 160, maxWidth: 320, live: true });

interface SidebarProps {
  onOpenProfile(): void;
  onOpenSearch(): void;
}

export function Sidebar({ onOpenProfile, onOpenSearch }: SidebarProps) {
  const { getPref, setPref } = usePreferences();
  // Preferences hold text, so the flag is compared with "true"; any other stored value counts as
  // expanded.
  const collapsed = getPref("sidebarCollapsed", "false") === "true";

  return (
    <SidebarFrame collapsed={collapsed}>
      <ProfileButton collapsed={collapsed} onClick={onOpenProfile} />
      <SidebarModules collapsed={collapsed} />
      <SidebarSearch collapsed={collapsed} onOpen={onOpenSearch} />
      <div className={collapsed ? "py-0.5" : "px-1.5 py-0.5"}>
        <VersionUpdateControl variant="sidebar" collapsed={collapsed} />
      </div>
      <SidebarTools collapsed={collapsed} onToggle={() => setPref("sidebarCollapsed", String(!collapsed))} />
    </SidebarFrame>
  );
}

/** Holds the width by itself: what stands inside is not drawn again while the edge is dragged. */
function SidebarFrame({ collapsed, children }: { collapsed: boolean; children: ReactNode }) {
  // Read even while collapsed, though only the fixed width is used then, so expanding returns to
  // the pane's own width. The width transition is off during a drag, as the edge would otherwise
  // trail behind the pointer.
  const pane = useSidebarWidth();
  return (
    <>
      <aside
        aria-label="侧边栏"
        style={{ width: collapsed ? COLLAPSED_WIDTH : pane.width }}
        className={classes(
          "hidden shrink-0 flex-col border-line border-r bg-panel md:flex",
          !pane.resizing && "transition-[width]",
        )}
      >
        {children}
      </aside>
      {!collapsed && <PaneResizer label="调整侧边栏宽度" pane={pane} />}
    </>
  );
}

function ProfileButton({ collapsed, onClick }: { collapsed: boolean; onClick(): void }) {
  const { user } = useAuth();
  return (
    <button
      type="button"
      title={collapsed ? "个人信息" : undefined}
      aria-label={collapsed ? "个人信息" : undefined}
      aria-haspopup="dialog"
      onClick={onClick}
      className={classes(
        "group m-2 flex h-11 shrink-0 items-center rounded-lg text-left transition-colors hover:bg-hover active:bg-pressed",
        collapsed ? "justify-center" : "gap-2 px-1.5",
      )}
    >
      <UserAvatar user={user} className="size-7 shrink-0" />
      {!collapsed && (
        <>
          <span className="min-w-0 flex-1">
            <span className="block truncate font-medium text-ink text-sm leading-[18px]">
              {user?.display_name?.trim() || user?.username || "个人信息"}
            </span>
            <span className="block truncate text-faint text-xs">@{user?.username || "user"}</span>
          </span>
          <ChevronRight size={14} className="shrink-0 text-faint" />
        </>
      )}
    </button>
  );
}
