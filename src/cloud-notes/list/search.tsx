/*
 * Holds the search and sort controls and the button that opens them. Both work on the store alone:
 * the text, the order and the open flag live there, and no search is started from here. Off a
 * phone the button just flips the flag and ListPane draws the controls; on a phone they open in a
 * popover at the button.
 */
import { Search } from "lucide-react";
import { useRef } from "react";
import {
  classes,
  IconButton,
  isComposing,
  PageHeaderAction,
  Popover,
  SearchInput,
  Select,
  useIsMobile,
} from "@/core/ui";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";

/**
 * The keys are the values of sortMode, and their order here is the order of the options.
 * SearchToggle takes "smart" as the order that needs no notice.
 */
const ORDERS = {
  smart: "智能排序",
  updated_desc: "最近修改",
  created_desc: "最近创建",
  chapter_asc: "章节顺序",
  title_asc: "标题自然顺序",
  updated_asc: "最早修改",
};
/**
 * Closing this way drops the search text too, but leaves the sort order as it is.
 */
const CLOSED = { searchPanelOpen: false, searchInput: "" };

export function SearchControls({ className }: { className: string }) {
  const { setState } = useCloudNotesStore();
  const text = useCloudNotes((state) => state.searchInput);
  const order = useCloudNotes((state) => state.sortMode);
  return (
    <div className={classes("flex shrink-0 gap-2 p-2", className)}>
      <SearchInput
        autoFocus
        label="搜索云笔记"
        placeholder="搜索：tag:复盘 is:marked"
        className="min-w-44 grow md:basis-0"
        value={text}
        onChange={(searchInput) => setState({ searchInput })}
        onKeyDown={(event) => {
          // While an input method is composing, Escape belongs to it and must not throw the search
          // away.
          if (event.key === "Escape" && !isComposing(event)) setState(CLOSED);
        }}
      />
      <Select
        aria-label="笔记排序"
        className="md:w-auto"
        value={order}
        onChange={({ target }) => setState({ sortMode: target.value })}
      >
        {Object.entries(ORDERS).map(([key, label]) => (
          <option key={key} value={key}>
            {label}
          </option>
        ))}
      </Select>
    </div>
  );
}

/**
 * A click while the panel is open ends the search through CLOSED. Dismissing the popover clears
 * the flag alone, so the text goes on filtering and the button stays lit.
 */
export function SearchToggle() {
  const { setState } = useCloudNotesStore();
  const isPhone = useIsMobile();
  const button = useRef<HTMLButtonElement>(null);
  const isOpen = useCloudNotes((state) => state.searchPanelOpen);
  // A phone closes the panel to show the matches: the button is then all that tells of the search.
  const isInUse = useCloudNotes((state) => state.sortMode !== "smart" || state.searchInput !== "");
  return (
    <PageHeaderAction>
      <IconButton
        ref={button}
        label="搜索和排序"
        active={isOpen || isInUse}
        aria-expanded={isOpen}
        onClick={() => setState(isOpen ? CLOSED : { searchPanelOpen: true })}
      >
        <Search size={16} />
      </IconButton>
      {isOpen && isPhone && (
        <Popover
          anchor={button}
          align="end"
          role="group"
          label="云笔记搜索和排序"
          priority={75}
          className="w-[min(320px,100vw-24px)]"
          onClose={() => setState({ searchPanelOpen: false })}
        >
          <SearchControls className="flex-col" />
        </Popover>
      )}
    </PageHeaderAction>
  );
}
