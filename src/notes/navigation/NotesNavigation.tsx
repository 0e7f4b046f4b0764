/*
 * Draws the resizable left pane: two buttons for all notes and today's notes, the tag tree, and
 * the tools at its foot. Which button is current is not kept here but derived from `view`,
 * `tagFilter` and `dailyDate` in the shared store. A click therefore only calls the store, and the
 * highlight follows from the state that comes back.
 */
import { CalendarCheck, Inbox, type LucideIcon } from "lucide-react";
import { classes, PaneResizer, usePaneWidth } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import { TagTree } from "../tags/TagTree";
import { NotesTools } from "./NotesTools";

/** The left pane of wide windows: where the notes can be found. */
export function NotesNavigation() {
  const store = useNotesStore();
  const total = useNotes((state) => state.stats.total);
  // Both conditions fail while a tag filters the notes without a day, or while another view such
  // as the trash is shown. Then neither button is marked as current.
  const isAll = useNotes((state) => state.view === "notes" && !state.tagFilter && !state.dailyDate);
  const isDaily = useNotes((state) => state.view === "notes" && state.dailyDate !== "");
  const pane = usePaneWidth({
    prefKey: "quickNotesNavigationPaneWidth",
    defaultWidth: 240,
    minWidth: 184,
    maxWidth: 340,
  });
  return (
    <>
      <aside
        aria-label="随手记导航"
        style={{ width: pane.width }}
        className="flex shrink-0 flex-col border-line border-r bg-panel"
      >
        <h2 className="shrink-0 px-4 pt-4 pb-2 font-semibold text-lg">随手记</h2>
        <nav className="shrink-0 px-2">
          <NotesNavButton
            icon={Inbox}
            text="全部记录"
            count={total}
            active={isAll}
            onClick={store.showAllNotes}
          />
          <NotesNavButton icon={CalendarCheck} text="今日记录" active={isDaily} onClick={store.showToday} />
        </nav>
        <h3 className="shrink-0 px-4 pt-4 pb-1 font-medium text-faint text-xs">标签</h3>
        <div className="min-h-0 flex-1 overflow-y-auto px-2 pb-2">
          <TagTree />
        </div>
        <NotesTools />
      </aside>
      <PaneResizer label="调整随手记导航栏宽度" pane={pane} />
    </>
  );
}

interface NotesNavButtonProps {
  icon: LucideIcon;
  text: string;
  /**
   * Left out, no number is drawn. The check is against undefined, so a total of 0 still shows as
   * 0.
   */
  count?: number;
  active: boolean;
  /**
   * Store methods are handed over detached, so they have to work without `this`.
   */
  onClick(): void;
}

const NotesNavButton = ({ icon: Icon, text, count, active, onClick }: NotesNavButtonProps) => (
  <button
    type="button"
    aria-current={active ? "page" : undefined}
    onClick={onClick}
    className={classes(
      "flex h-8 w-full items-center gap-2 rounded-md px-2 text-left text-sm transition-colors",
      active ? "bg-accent-soft font-medium text-accent" : "hover:bg-hover",
    )}
  >
    <Icon size={16} strokeWidth={1.75} className="shrink-0" />
    <span className="flex-1 truncate">{text}</span>
    {count !== undefined && <span className="font-normal text-faint text-xs tabular-nums">{count}</span>}
  </button>
);
