/*
 * Draws the row of tools under the left pane: search and export open a popover above the row,
 * while review, statistics and trash switch the view. Whether a popover is open is kept in the
 * store as `searchOpen` and `exportOpen`, and each opener clears the other flag as it sets its
 * own, so one popover area serves both. Going back, pressing outside or choosing a view clears
 * both flags.
 */
import { ChartColumn, Download, type LucideIcon, RotateCcw, Search, Trash2 } from "lucide-react";
import { type Ref, Suspense, useRef } from "react";
import { IconButton, later, useBackDismiss, usePressOutside } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import type { NotesView } from "../state/state";
import { NoteSearch } from "./NoteSearch";

const ExportFormats = later(() => import("../export/ExportFormats"));

const SEARCH_ID = "quick-notes-search";
const EXPORT_ID = "quick-notes-export";
/**
 * Spread or passed whole wherever both popovers have to close, so that no place forgets one of the
 * flags.
 */
const CLOSED = { searchOpen: false, exportOpen: false };

/** The foot of the left pane. Search and export open above it. */
export function NotesTools() {
  const store = useNotesStore();
  const searchOpen = useNotes((state) => state.searchOpen);
  const exportOpen = useNotes((state) => state.exportOpen);
  // Keeps the search button marked after its popover has closed, because the search text stays in
  // the store.
  const hasSearch = useNotes((state) => state.search !== "");
  const isOpen = searchOpen || exportOpen;
  const area = useRef<HTMLDivElement>(null);
  const searchButton = useRef<HTMLButtonElement>(null);
  const exportButton = useRef<HTMLButtonElement>(null);

  useBackDismiss(isOpen, () => {
    const opener = searchOpen ? searchButton : exportButton;
    // Has to run before the state changes: closing removes the popover, and focus inside it would
    // be lost with it. Focus that is elsewhere on the page is left alone.
    if (area.current?.contains(document.activeElement)) opener.current?.focus();
    store.setState(CLOSED);
  });
  // `area` holds the tool buttons as well as the popover. If it held the popover alone, pressing
  // the open tool's button would close it here, and the click that follows would open it again.
  usePressOutside(area, isOpen, () => store.setState(CLOSED));

  return (
    <div ref={area} className="relative shrink-0">
      {isOpen && (
        <div
          id={searchOpen ? SEARCH_ID : EXPORT_ID}
          className="absolute inset-x-2 bottom-full z-10 mb-1 rounded-lg border border-line bg-raised p-2 shadow-floating"
        >
          {searchOpen ? (
            <NoteSearch label="搜索随手记" clearLabel="清除搜索" />
          ) : (
            <Suspense>
              <ExportFormats />
            </Suspense>
          )}
        </div>
      )}
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms */}
      <div
        role="group"
        aria-label="随手记工具"
        className="flex items-center justify-between border-line border-t p-2"
      >
        <NotesToolButton
          ref={searchButton}
          icon={Search}
          text="搜索随手记"
          active={searchOpen || hasSearch}
          expanded={searchOpen}
          controls={SEARCH_ID}
          onClick={() => store.setState({ searchOpen: !searchOpen, exportOpen: false })}
        />
        <ViewButton icon={RotateCcw} view="review" text="每日回顾" />
        <ViewButton icon={ChartColumn} view="stats" text="记录统计" />
        <ViewButton icon={Trash2} view="trash" text="回收站" />
        <NotesToolButton
          ref={exportButton}
          icon={Download}
          text="导出记录"
          active={exportOpen}
          expanded={exportOpen}
          controls={EXPORT_ID}
          onClick={() => store.setState({ exportOpen: !exportOpen, searchOpen: false })}
        />
      </div>
    </div>
  );
}

interface ToolProps {
  icon: LucideIcon;
  text: string;
  active: boolean;
  onClick(): void;
  /** For a tool that opens a popover; `controls` is the popover's id. */
  expanded?: boolean;
  controls?: string;
  ref?: Ref<HTMLButtonElement>;
}

/**
 * Without `expanded` the button is a toggle and tells its state by `aria-pressed`. With it, even
 * when false, `aria-expanded` does so, and `aria-controls` is given only while the popover with
 * that id exists.
 */
const NotesToolButton = ({ icon: Icon, text, expanded, controls, active, ...rest }: ToolProps) => (
  <IconButton
    label={text}
    active={active}
    aria-pressed={expanded === undefined ? active : undefined}
    aria-expanded={expanded}
    aria-controls={expanded ? controls : undefined}
    {...rest}
  >
    <Icon size={16} strokeWidth={1.75} />
  </IconButton>
);

function ViewButton({ view, ...rest }: { view: NotesView; icon: LucideIcon; text: string }) {
  const store = useNotesStore();
  const active = useNotes((state) => state.view === view);
  return <NotesToolButton {...rest} active={active} onClick={() => store.setState({ view, ...CLOSED })} />;
}
