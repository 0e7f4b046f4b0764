/*
 * Draws the list column: a header with the title and buttons, the search controls, a failed load
 * with its retry, and the rows below. It reads all of this from the store and its buttons write
 * back there, so it keeps no list state of its own. On a phone the open note covers the column; on
 * wider screens the column has a width that PaneResizer changes.
 */
import { Menu, PanelLeftClose, PanelLeftOpen, SquarePen } from "lucide-react";
import { classes, IconButton, Notice, PaneResizer, Spinner, useIsMobile } from "@/core/ui";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";
import type { CloudNotesState } from "../state/state";
import { useNotesPane } from "../useNotesPane";
import { NoteRows } from "./NoteRows";
import { SearchControls, SearchToggle } from "./search";

/**
 * The first one that is set wins, so the order matters: in the trash the title is "回收站" whatever
 * else is set, and a tag "复盘" gives "# 复盘" even beside an active notebook. Unset values fall
 * through to the last line.
 */
const listTitle = ({ trashMode, todayMode, markedOnly, activeTag, activeNotebook }: CloudNotesState) =>
  (trashMode && "回收站") ||
  (todayMode && "今日笔记") ||
  (markedOnly && "已标记") ||
  (activeTag && `# ${activeTag}`) ||
  activeNotebook ||
  "全部云笔记";

/**
 * For an article a covered list leaves the layout altogether, and on a phone its header has no
 * search button.
 */
export function ListPane({ isArticle }: { isArticle: boolean }) {
  const store = useCloudNotesStore();
  const isPhone = useIsMobile();
  // Called on a phone too, where its style is not used, because hooks must run in the same order
  // on every render and the width of the window can change.
  const pane = useNotesPane({
    prefKey: "cloudNotesListPaneWidth",
    defaultWidth: 330,
    minWidth: 260,
    maxWidth: 520,
    maxShare: 0.24,
  });
  const title = useCloudNotes(listTitle);
  const error = useCloudNotes((state) => state.listError);
  // A mobileEditorOpen left over from a narrow window hides nothing on a wide one.
  const isCovered = useCloudNotes((state) => isPhone && state.mobileEditorOpen);
  const isToday = useCloudNotes((state) => state.todayMode);
  // Here it shows the controls only off a phone. On a phone SearchToggle shows them in a popover
  // from the same flag, so the two never appear together.
  const isSearching = useCloudNotes((state) => state.searchPanelOpen);
  // A notebook or tag filter still allows a new note.
  const mayCreate = useCloudNotes((state) => !(state.trashMode || state.todayMode || state.markedOnly));
  // Disables the button and turns its icon into a spinner until the note is made.
  const isCreating = useCloudNotes((state) => state.creatingNote);
  const notebookPaneOpen = useCloudNotes((state) => state.notebookPaneOpen);

  return (
    <>
      <section
        aria-label="云笔记列表"
        style={isPhone ? undefined : pane.style}
        // Unseen rather than gone, so that the list is still scrolled to its place on the way back.
        className={classes(
          "flex min-h-0 min-w-0 flex-col border-line max-md:flex-1 md:min-w-44 md:border-r",
          isCovered && (isArticle ? "hidden" : "invisible"),
        )}
      >
        <header className="flex h-12 shrink-0 items-center gap-1 border-line border-b px-2">
          {isPhone ? (
            <IconButton label="打开笔记本" onClick={() => store.setState({ notebookDrawerOpen: true })}>
              <Menu size={18} />
            </IconButton>
          ) : (
            <IconButton
              label="折叠笔记本"
              aria-expanded={notebookPaneOpen}
              onClick={() => store.setState({ notebookPaneOpen: !notebookPaneOpen })}
            >
              {notebookPaneOpen ? <PanelLeftClose size={16} /> : <PanelLeftOpen size={16} />}
            </IconButton>
          )}
          <h2 className="min-w-0 flex-1 truncate font-semibold text-base">{title}</h2>
          {!isToday && !(isPhone && isArticle) && <SearchToggle />}
          {mayCreate && (
            <IconButton
              label="新建云笔记"
              disabled={isCreating}
              // The second half of a double click makes no other note, and leaves the keys to the new one.
              onMouseDown={(event) => event.detail > 1 && event.preventDefault()}
              onClick={({ detail }) => detail < 2 && store.createCloudNote()}
            >
              {isCreating ? <Spinner size={16} /> : <SquarePen size={16} />}
            </IconButton>
          )}
        </header>
        {isSearching && !isToday && !isPhone && <SearchControls className="flex-wrap border-line border-b" />}
        {error && (
          <Notice tone="danger" className="m-2" onRetry={store.loadCloudNoteList}>
            {error}
          </Notice>
        )}
        <NoteRows />
      </section>
      <PaneResizer label="调整云笔记列表栏宽度" pane={pane} />
    </>
  );
}
