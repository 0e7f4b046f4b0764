/*
 * Draws the navigation column of the admin area: a brand header, a link for each entry of
 * ADMIN_NAV_ITEMS, and a footer with the theme and collapse buttons. The caller owns the collapsed
 * state, passes it in and hears of clicks through the two callbacks; the theme comes from a shared
 * hook. Links and footer buttons take their classes from one helper, so their icons line up in
 * either width.
 */
import { type LucideIcon, Moon, PanelLeftClose, PanelLeftOpen, Sun } from "lucide-react";
import { NavLink } from "react-router";
import { useTheme } from "@/core/theme";
import { AppBrandIcon, classes } from "@/core/ui";
import { ADMIN_NAV_ITEMS } from "./navigation";

interface AdminSidebarProps {
  collapsed: boolean;
  /**
   * Nothing folds by itself here: the caller has to pass the changed `collapsed` back.
   */
  onToggle(): void;
  /**
   * Runs at a click on any navigation link, also on that of the current page.
   */
  onChoose(): void;
}

/**
 * Footer buttons leave `active` out and so are never marked. Links pass NavLink's `isActive`,
 * which also holds below an address: `/admin/users/7` would keep `/admin/users` marked.
 */
const rowClasses = (collapsed: boolean, active = false) =>
  classes(
    "flex h-9 w-full items-center rounded-md transition-colors max-md:h-11",
    collapsed ? "justify-center" : "gap-2.5 px-3",
    active ? "bg-accent-soft font-medium text-accent" : "text-muted hover:bg-hover hover:text-ink",
  );

export function AdminSidebar({ collapsed, onToggle, onChoose }: AdminSidebarProps) {
  const { darkMode, toggleDarkMode } = useTheme();
  return (
    <aside
      aria-label="侧边栏"
      className={classes(
        "flex shrink-0 flex-col overflow-hidden border-line border-r bg-panel pt-[env(safe-area-inset-top)] pb-[env(safe-area-inset-bottom)] transition-[width]",
        collapsed ? "w-16" : "w-60",
      )}
    >
      <header
        className={classes("flex h-14 shrink-0 items-center gap-2.5", collapsed ? "justify-center" : "px-4")}
      >
        <AppBrandIcon width={32} height={32} className="shrink-0" />
        {!collapsed && <h1 className="truncate font-semibold text-lg">Kelvadore 管理后台</h1>}
      </header>
      <nav aria-label="管理导航" className="flex min-h-0 flex-1 flex-col gap-0.5 overflow-y-auto p-2">
        {ADMIN_NAV_ITEMS.map(({ to, label, icon: Icon }) => (
          <NavLink
            key={to}
            to={to}
            onClick={onChoose}
            title={label}
            aria-label={label}
            className={({ isActive }) => rowClasses(collapsed, isActive)}
          >
            <Icon size={16} strokeWidth={1.75} className="shrink-0" />
            {!collapsed && <span className="truncate">{label}</span>}
          </NavLink>
        ))}
      </nav>
      <footer className="flex shrink-0 flex-col gap-0.5 border-line border-t p-2">
        <FooterButton
          icon={darkMode ? Sun : Moon}
          name={darkMode ? "浅色模式" : "深色模式"}
          collapsed={collapsed}
          onClick={toggleDarkMode}
        />
        <FooterButton
          icon={collapsed ? PanelLeftOpen : PanelLeftClose}
          name={collapsed ? "展开侧边栏" : "收起侧边栏"}
          label="收起"
          collapsed={collapsed}
          onClick={onToggle}
        />
      </footer>
    </aside>
  );
}

interface FooterButtonProps {
  icon: LucideIcon;
  /**
   * Tooltip and accessible name in both widths, so the button still has a name when only its icon
   * is drawn.
   */
  name: string;
  /** Shown where there is room, in place of the name. */
  label?: string;
  collapsed: boolean;
  onClick(): void;
}

const FooterButton = ({ icon: Icon, name, label = name, collapsed, onClick }: FooterButtonProps) => (
  <button type="button" title={name} aria-label={name} onClick={onClick} className={rowClasses(collapsed)}>
    <Icon size={16} strokeWidth={1.75} className="shrink-0" />
    {!collapsed && label}
  </button>
);
