/*
 * Draws the phone's bottom bar: three buttons that switch the view, one that opens the export
 * popover, and one that opens a sheet for choosing a tag. The open flags live in the store, so
 * opening export or the sheet can close the phone search in the same update. The sheet reads the
 * tags from the store, hands the choice to `selectTagFilter` and closes itself.
 */
import { ChartColumn, Download, Ellipsis, type LucideIcon, RotateCcw, Trash2 } from "lucide-react";
import { Suspense, useRef } from "react";
import { later, ManagementAction, ManagementToolbar, MobileSheet, Popover, Select } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import type { NotesView } from "../state/state";

const ExportFormats = later(() => import("../export/ExportFormats"));

/** Phones: the bar at the foot of the page. */
export function PhoneToolbar() {
  const store = useNotesStore();
  // The same flag as in the tools of the left pane, so both layouts agree on whether export is
  // open.
  const exportOpen = useNotes((state) => state.exportOpen);
  const sheetOpen = useNotes((state) => state.actionsSheetOpen);
  const exportButton = useRef<HTMLButtonElement>(null);
  return (
    <ManagementToolbar
      label="随手记管理"
      className="flex shrink-0 items-center gap-3 border-line border-t px-2"
    >
      <ViewAction icon={RotateCcw} view="review" label="每日回顾" />
      <ViewAction icon={ChartColumn} view="stats" label="记录统计" />
      <ViewAction icon={Trash2} view="trash" label="回收站" />
      <ManagementAction
        ref={exportButton}
        label="导出随手记"
        active={exportOpen}
        aria-expanded={exportOpen}
        onClick={() => store.setState({ exportOpen: !exportOpen, phoneSearchOpen: false })}
      >
        <Download size={20} strokeWidth={1.75} />
      </ManagementAction>
      <ManagementAction
        label="更多随手记操作"
        aria-haspopup="dialog"
        onClick={() => store.setState({ actionsSheetOpen: true, phoneSearchOpen: false })}
      >
        <Ellipsis size={20} strokeWidth={1.75} />
      </ManagementAction>
      {exportOpen && (
        <Popover
          above
          anchor={exportButton}
          label="导出随手记"
          onClose={() => store.setState({ exportOpen: false })}
          className="p-1"
        >
          <Suspense>
            <ExportFormats verb="导出 " />
          </Suspense>
        </Popover>
      )}
      {sheetOpen && <TagSheet />}
    </ManagementToolbar>
  );
}

function ViewAction({ icon: Icon, view, label }: { icon: LucideIcon; view: NotesView; label: string }) {
  const store = useNotesStore();
  const active = useNotes((state) => state.view === view);
  return (
    <ManagementAction label={label} active={active} onClick={() => store.setState({ view })}>
      <Icon size={20} strokeWidth={1.75} />
    </ManagementAction>
  );
}

function TagSheet() {
  const store = useNotesStore();
  const tags = useNotes((state) => state.tags);
  // Outside the notes view the select falls back to its first option, even if a tag filter is
  // still set. A select reports only a changed value: with 诗 still set in the trash view, showing
  // 诗 would make it impossible to pick 诗 again, while from the empty value it counts as a change.
  const chosen = useNotes((state) => (state.view === "notes" ? state.tagFilter : ""));
  const close = () => store.setState({ actionsSheetOpen: false });
  return (
    <MobileSheet title="随手记" bottomSheet onClose={close}>
      <Select
        aria-label="按标签浏览随手记"
        value={chosen}
        onChange={(event) => {
          // The first option passes an empty string, the value that stands for no tag filter.
          store.selectTagFilter(event.target.value);
          close();
        }}
      >
        <option value="">按标签浏览</option>
        {tags.map(({ name }) => (
          <option key={name} value={name}>
            #{name}
          </option>
        ))}
      </Select>
    </MobileSheet>
  );
}
