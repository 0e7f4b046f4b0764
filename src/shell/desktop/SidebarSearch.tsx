/*
 * Draws the sidebar's button for the global search, as an icon alone or with its text and key
 * hint. It only announces the shortcut and listens for no key itself.
 */
import { Search } from "lucide-react";
import { useLocation } from "react-router";
import { classes } from "@/core/ui";

export function SidebarSearch({ collapsed, onOpen }: { collapsed: boolean; onOpen(): void }) {
  // There the same key opens the page's own palette.
  const hasKey = useLocation().pathname !== "/todos";
  // The hint and `aria-keyshortcuts` both hang on `hasKey`, so what is seen and what is read aloud
  // agree.
  return (
    <button
      type="button"
      title="全局搜索"
      aria-label="全局搜索"
      aria-haspopup="dialog"
      aria-keyshortcuts={hasKey ? "Control+K Meta+K" : undefined}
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
          {hasKey && <kbd className="font-sans text-faint text-xs">⌘K</kbd>}
        </>
      )}
    </button>
  );
}
