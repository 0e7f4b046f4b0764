/*
 * Gives phones two filter buttons above the stream and a search button that is placed in the page
 * header. As in the left pane, the marked filter is derived from the store, not remembered here.
 * The search popover has its own flag, `phoneSearchOpen`, apart from the `searchOpen` of the wide
 * layout, but both edit the same `search` text.
 */
import { Search } from "lucide-react";
import { useRef } from "react";
import { classes, IconButton, PageHeaderAction, Popover } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import { NoteSearch } from "./NoteSearch";

/** Phones: what the left pane has on wide windows, above the stream and in the app bar. */
export function PhoneFilters() {
  const store = useNotesStore();
  // A chosen tag without a day leaves both filters unpressed, since the notes shown are then
  // neither all of them nor those of one day.
  const isAll = useNotes((state) => state.view === "notes" && !state.tagFilter && !state.dailyDate);
  const isDaily = useNotes((state) => state.view === "notes" && state.dailyDate !== "");
  return (
    <nav aria-label="随手记移动端导航" className="flex gap-2 pb-3">
      <PhoneFilter text="全部" active={isAll} onClick={store.showAllNotes} />
      <PhoneFilter text="今日" active={isDaily} onClick={store.showToday} />
      <PageHeaderAction>
        <PhoneSearch />
      </PageHeaderAction>
    </nav>
  );
}

const PhoneFilter = ({ text, active, onClick }: { text: string; active: boolean; onClick(): void }) => (
  <button
    type="button"
    aria-pressed={active}
    onClick={onClick}
    className={classes(
      "h-11 min-w-16 rounded-full px-4 text-base transition-colors",
      active ? "bg-accent-soft font-medium text-accent" : "text-muted active:bg-hover",
    )}
  >
    {text}
  </button>
);

function PhoneSearch() {
  const store = useNotesStore();
  const isOpen = useNotes((state) => state.phoneSearchOpen);
  // The button stays marked while a search text is set, also with the popover closed, as a sign
  // that the search is still there.
  const hasSearch = useNotes((state) => state.search !== "");
  const button = useRef<HTMLButtonElement>(null);
  return (
    <>
      <IconButton
        ref={button}
        label="搜索随手记"
        aria-expanded={isOpen}
        active={isOpen || hasSearch}
        onClick={() => store.setState({ phoneSearchOpen: !isOpen, actionsSheetOpen: false })}
      >
        <Search size={20} />
      </IconButton>
      {isOpen && (
        <Popover
          anchor={button}
          align="end"
          role="group"
          label="搜索随手记"
          priority={75}
          onClose={() => store.setState({ phoneSearchOpen: false })}
          className="w-[calc(100vw-16px)] p-2"
        >
          <NoteSearch label="移动端搜索随手记" clearLabel="清除移动端搜索" />
        </Popover>
      )}
    </>
  );
}
