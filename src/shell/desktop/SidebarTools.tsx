/*
 * Draws the bottom row of the sidebar: links to the settings and, for admins, to the admin area,
 * beside the button that folds the sidebar. Expanded, the links stand in the row as icons.
 * Collapsed, the same links move with their labels into a popover behind one button, which keeps
 * its own open state.
 */
import { PanelLeftClose, PanelLeftOpen, Settings, ShieldCheck, SlidersHorizontal } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { Link, useLocation } from "react-router";
import { useAuth } from "@/core/session";
import { classes, ManagementAction, ManagementToolbar, Popover } from "@/core/ui";
import { useEntryPrefetch } from "../prefetch/timed-prefetch";

/**
 * The keys of both links are the names of their pages in PAGES, and they are also what the
 * prefetch is given.
 */
const SETTINGS = { key: "settings", to: "/settings", label: "设置", icon: Settings };
const ADMINISTRATION = {
  key: "admin-dashboard",
  to: "/admin/dashboard",
  label: "Kelvadore 管理后台",
  icon: ShieldCheck,
};

const ICON_LINK =
  "inline-flex size-8 items-center justify-center rounded-md transition-colors hover:bg-hover active:bg-pressed";
const LABELLED_LINK =
  "flex h-8 items-center gap-2 rounded-md px-2 text-sm transition-colors hover:bg-hover active:bg-pressed";

function ManagementLinks({ labelled }: { labelled?: boolean }) {
  // Without a user, or with any role but "admin", only the settings link is left.
  const { user } = useAuth();
  // Compared exactly: at `/admin/users` the link to `/admin/dashboard` is not marked.
  const { pathname } = useLocation();
  const prefetch = useEntryPrefetch();
  const links = user?.role === "admin" ? [SETTINGS, ADMINISTRATION] : [SETTINGS];
  // Returns a bare list, so the links become direct children of the toolbar around them, which
  // lays them out as a row or a column.
  return links.map(({ key, to, label, icon: Icon }) => (
    <Link
      key={key}
      to={to}
      {...prefetch(key)}
      title={label}
      aria-label={label}
      aria-current={pathname === to ? "page" : undefined}
      className={classes(
        labelled ? LABELLED_LINK : ICON_LINK,
        pathname === to ? "bg-accent-soft text-accent" : "text-muted hover:text-ink",
      )}
    >
      <Icon size={16} strokeWidth={1.75} />
      {labelled && label}
    </Link>
  ));
}

/** The links of a collapsed sidebar, behind one button. */
function ToolsDisclosure() {
  // The links have no click handler that closes the popover; it closes because following one
  // changes the path or the query.
  const { pathname, search } = useLocation();
  const [open, setOpen] = useState(false);
  // Gives the popover the button as its anchor.
  const summary = useRef<HTMLButtonElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another page or query closes it
  useEffect(() => setOpen(false), [pathname, search]);
  return (
    <>
      <ManagementAction label="管理工具" ref={summary} aria-expanded={open} onClick={() => setOpen(!open)}>
        <SlidersHorizontal size={16} strokeWidth={1.75} />
      </ManagementAction>
      {open && (
        <Popover anchor={summary} label="管理工具" onClose={() => setOpen(false)}>
          <ManagementToolbar label="侧栏管理工具" className="flex min-w-40 flex-col p-1">
            <ManagementLinks labelled />
          </ManagementToolbar>
        </Popover>
      )}
    </>
  );
}

export function SidebarTools({ collapsed, onToggle }: { collapsed: boolean; onToggle(): void }) {
  // The icon shows what a click will do, not the present state.
  const Icon = collapsed ? PanelLeftOpen : PanelLeftClose;
  return (
    <ManagementToolbar
      label="侧栏管理"
      className={classes("flex items-center gap-0.5 pb-2", collapsed ? "flex-col" : "px-3")}
    >
      {collapsed ? <ToolsDisclosure /> : <ManagementLinks />}
      <ManagementAction
        label={collapsed ? "展开侧边栏" : "收起侧边栏"}
        className={collapsed ? undefined : "ml-auto"}
        onClick={onToggle}
      >
        <Icon size={16} strokeWidth={1.75} />
      </ManagementAction>
    </ManagementToolbar>
  );
}
