/*
 * Leads between the reading tabs and to the page for the connection. The sidebar marks the tab
 * held in the reading store and changes it through useSwitchTab, so the marked button follows the
 * store and not the click. The connection tools are a component of their own because their place
 * depends on the screen.
 */
import { CalendarRange, Footprints, Highlighter, Library, Plug } from "lucide-react";
import { Link } from "react-router";
import { buttonLook, ManagementToolbar, useIsMobile } from "@/core/ui";
import { CONNECT_PATH } from "../rules/links";
import { useSwitchTab } from "../state/address";
import { useReading } from "../state/context";
import { isActing } from "../state/state";

/**
 * The buttons appear in this order. The const assertion keeps each tab name a literal type, which
 * switchTab can check.
 */
const READING_TABS = [
  { tab: "shelf", label: "书架", icon: Library },
  { tab: "notes", label: "笔记", icon: Highlighter },
  { tab: "history", label: "足迹", icon: Footprints },
  { tab: "year", label: "年度计划", icon: CalendarRange },
] as const;

/** On phones a bar of the four tabs. */
export function ReadingSidebar() {
  // Phones get the tools from the page frame, below the content. Drawing them here as well would
  // show them twice.
  const isPhone = useIsMobile();
  const current = useReading((state) => state.tab);
  // Locks all the tabs while an action runs, so the view cannot change under it.
  const isDisabled = useReading(isActing);
  const switchTab = useSwitchTab();

  // The current tab is styled through its aria-current attribute. For the others the value is
  // undefined, which makes React leave the attribute out; the styles ask only whether it is
  // present.
  return (
    <aside className="flex shrink-0 flex-col border-line max-md:border-b md:w-48 md:border-r md:bg-panel">
      <div className="px-4 pt-4 pb-3 max-md:hidden">
        <p className="font-semibold text-lg">读书</p>
        <p className="text-faint text-xs">书架、笔记与阅读记录</p>
      </div>
      <nav aria-label="读书导航" className="flex flex-1 px-2 max-md:py-1 md:flex-col">
        {READING_TABS.map(({ tab, label, icon: Icon }) => (
          <button
            key={tab}
            type="button"
            aria-current={tab === current ? "page" : undefined}
            disabled={isDisabled}
            onClick={() => switchTab(tab)}
            className="flex h-8 items-center gap-2 whitespace-nowrap rounded-md px-2 text-sm transition-colors hover:bg-hover active:bg-pressed disabled:opacity-50 aria-[current]:bg-accent-soft aria-[current]:font-medium aria-[current]:text-accent max-md:h-11 max-md:flex-auto max-md:justify-center max-md:gap-1.5"
          >
            <Icon size={16} strokeWidth={1.75} />
            {label}
          </button>
        ))}
      </nav>
      {!isPhone && <ReadingTools />}
    </aside>
  );
}

/**
 * The top margin is automatic, which pushes the tools to the lower end of the column they stand
 * in.
 */
export const ReadingTools = () => (
  <ManagementToolbar label="读书管理" className="mt-auto flex md:border-line md:border-t md:p-2">
    <Link
      to={CONNECT_PATH}
      aria-label="管理微信读书连接"
      title="管理微信读书连接"
      className={buttonLook("quiet")}
    >
      <Plug size={16} strokeWidth={1.75} />
    </Link>
  </ManagementToolbar>
);
