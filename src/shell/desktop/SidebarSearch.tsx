import { Search } from "lucide-react";
import { classes } from "@/core/ui";

export const SidebarSearch = ({ collapsed, onOpen }: { collapsed: boolean; onOpen(): void }) => (
  <button
    type="button"
    title="全局搜索"
    aria-label="全局搜索"
    aria-haspopup="dialog"
    aria-keyshortcuts="Control+K Meta+K"
    onClick={onOpen}
    className={classes(
      "mx-2 mt-1.5 flex h-8 shrink-0 items-center rounded-md text-muted text-sm transition-colors hover:bg-hover hover:text-ink active:bg-pressed",
      collapsed ? "justify-center" : "gap-2 px-3",
    )}
  >
    <Search size={16} strokeWidth={1.75} className="shrink-0" />
    {!collapsed && (
      <>
        <span className="flex-1 truncate text-left">全局搜索</span>
        <kbd className="font-sans text-faint text-xs">⌘K</kbd>
      </>
    )}
  </button>
);
