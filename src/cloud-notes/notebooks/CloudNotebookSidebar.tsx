/*
 * Draws the notebook pane: fixed entries, ungrouped notebooks, groups, tags and a toolbar. Clicks
 * on entries set the list's filter in the store, and drops move or tag what was dragged. The one
 * piece of state kept here says which form for a new name is open and where it stands. The same
 * content appears in a drawer on a phone and in a column with a changeable width elsewhere.
 */
import { CalendarDays, Files, FolderPlus, Hash, Plus, Star, Trash2, X } from "lucide-react";
import { useState } from "react";
import {
  classes,
  Drawer,
  IconButton,
  ManagementAction,
  ManagementToolbar,
  PaneResizer,
  Spinner,
  useIsMobile,
} from "@/core/ui";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";
import { useNotesPane } from "../useNotesPane";
import { CloudNotebookGroupSection } from "./CloudNotebookGroupSection";
import { CloudNotebookRow } from "./CloudNotebookRow";
import { CloudSidebarEntry } from "./CloudSidebarEntry";
import { DROP_LOOK, dropTarget, NOTE_DRAG_TYPE, NOTEBOOK_DRAG_TYPE } from "./dragging";
import { NameForm } from "./NameForm";

const HEADING = "px-2 pt-3 pb-1 font-medium text-faint text-xs";

/**
 * The arguments of selectCloudFilter are a notebook, a tag, the trash and the marked notes. The
 * calls in this pane set at most one of them, so choosing an entry drops the filter before it.
 */
function FixedEntries() {
  const store = useCloudNotesStore();
  // Adds up the notebooks' own counts: 12, 5 and 0 give 17, and no notebooks give 0.
  const total = useCloudNotes((state) => state.notebookList.reduce((sum, { count }) => sum + count, 0));
  // Comes from the store as a number of its own, since the notebooks' counts do not tell which
  // notes are marked.
  const markedCount = useCloudNotes((state) => state.markedCount);
  const isToday = useCloudNotes((state) => state.todayMode);
  // Its id is not known yet.
  const isOpeningToday = useCloudNotes((state) => state.openingNoteId === 0);
  // On a phone this pane covers the place that tells of it.
  const isWaiting = useIsMobile() && isOpeningToday;
  const isMarked = useCloudNotes((state) => state.markedOnly);
  // No flag stands for "全部笔记". Its entry is active when none of these is set and neither today's
  // note nor the marked notes are chosen. A search text does not count as a filter here.
  const isNarrowed = useCloudNotes((state) =>
    Boolean(state.activeNotebook || state.activeTag || state.trashMode),
  );
  return (
    <div className="px-2">
      <CloudSidebarEntry
        icon={isWaiting ? <Spinner size={15} /> : <CalendarDays size={15} className="text-accent" />}
        label="今日笔记"
        active={isToday}
        button={{ onClick: store.openTodayNote }}
      />
      <CloudSidebarEntry
        icon={<Files size={15} />}
        label="全部笔记"
        count={total}
        active={!(isNarrowed || isToday || isMarked)}
        button={{ onClick: () => store.selectCloudFilter("", "", false) }}
      />
      <CloudSidebarEntry
        icon={<Star size={15} className="text-accent" />}
        label="已标记"
        count={markedCount}
        active={isMarked}
        button={{ onClick: () => store.selectCloudFilter("", "", false, true) }}
      />
    </div>
  );
}

/**
 * The heading appears only with at least one tag. A note dropped on a tag goes to tagNote, where a
 * drop on a notebook's row would move it.
 */
function TagEntries() {
  const store = useCloudNotesStore();
  const tags = useCloudNotes((state) => state.tagList);
  const activeTag = useCloudNotes((state) => state.activeTag);
  return (
    <>
      {tags.length > 0 && <h3 className={HEADING}>标签</h3>}
      {tags.map(({ name, count }) => (
        <CloudSidebarEntry
          key={name}
          icon={<Hash size={15} />}
          label={name}
          count={count}
          active={name === activeTag}
          button={{ onClick: () => store.selectCloudFilter("", name, false) }}
          {...dropTarget({ [NOTE_DRAG_TYPE]: { take: (id) => store.tagNote(id, name) } })}
        />
      ))}
    </>
  );
}

/**
 * Only the drawer passes closeMobile, and the close button appears with it. In the column the pane
 * is folded from the header of the list instead.
 */
function Content({ closeMobile }: { closeMobile?(): void }) {
  const store = useCloudNotesStore();
  const notebooks = useCloudNotes((state) => state.notebookList);
  const groups = useCloudNotes((state) => state.groupList);
  const isTrash = useCloudNotes((state) => state.trashMode);
  // Undefined while no form is open. As a single value it allows one form at a time: asking for
  // another replaces the first. With a groupId of 4 the form stands in group 4; without one it
  // stands above the toolbar, for a group or an ungrouped notebook.
  const [creating, setCreating] = useState<{ kind: "笔记本" | "分组"; groupId?: number }>();
  // The strict comparison lets null pick just the notebooks without a group. Each part keeps the
  // order of notebookList.
  const notebooksOf = (groupId: number | null) => notebooks.filter(({ group_id }) => group_id === groupId);
  // Their box is drawn only while there are any, and its heading only when there are groups to
  // tell them from.
  const ungrouped = notebooksOf(null);
  // Gives the form if it belongs in this place, else a falsy value, which lets an empty group show
  // its hint instead. Called without an id it matches a state without groupId. The kind is the
  // key, so switching from notebook to group starts a fresh form and does not carry the typed name
  // over. Each click on a button makes a new object, so close can tell two openings of the same
  // kind apart.
  const formFor = (groupId?: number) =>
    creating &&
    creating.groupId === groupId && (
      <NameForm
        key={creating.kind}
        kind={creating.kind}
        submit={(name, key) =>
          creating.kind === "分组" ? store.createGroup(name, key) : store.createNotebook(name, key, groupId)
        }
        // By the time a name is stored, the next form may be open.
        close={() => setCreating((open) => (open === creating ? undefined : open))}
      />
    );

  return (
    <>
      <header className="flex h-12 shrink-0 items-center justify-between pr-2 pl-4">
        <h1 className="font-semibold text-lg">云笔记</h1>
        {closeMobile && (
          <IconButton label="关闭笔记本" onClick={closeMobile}>
            <X size={18} />
          </IconButton>
        )}
      </header>
      <FixedEntries />
      <div className="min-h-0 flex-1 overflow-y-auto px-2 pb-2">
        <h3 className={HEADING}>笔记本</h3>
        {ungrouped.length > 0 && (
          <div
            className={classes("rounded-md pb-1", DROP_LOOK)}
            {...dropTarget({ [NOTEBOOK_DRAG_TYPE]: { take: (id) => store.moveNotebook(id, null) } })}
          >
            {groups.length > 0 && <h4 className="px-2 py-1 text-faint text-xs">未分组</h4>}
            {ungrouped.map((notebook) => (
              <CloudNotebookRow key={notebook.id} notebook={notebook} />
            ))}
          </div>
        )}
        {groups.map((group) => (
          <CloudNotebookGroupSection
            key={group.id}
            group={group}
            notebooks={notebooksOf(group.id)}
            form={formFor(group.id)}
            openForm={() => setCreating({ kind: "笔记本", groupId: group.id })}
          />
        ))}
        <TagEntries />
      </div>
      <div className="px-2">{formFor()}</div>
      <ManagementToolbar label="云笔记管理" className="border-line border-t p-2">
        <ManagementAction
          label="新建笔记本分组"
          active={creating?.kind === "分组"}
          onClick={() => setCreating({ kind: "分组" })}
        >
          <FolderPlus size={16} />
        </ManagementAction>
        <ManagementAction
          label="新建笔记本"
          active={creating?.kind === "笔记本"}
          onClick={() => setCreating({ kind: "笔记本" })}
        >
          <Plus size={16} />
        </ManagementAction>
        <ManagementAction
          label="回收站"
          active={isTrash}
          onClick={() => store.selectCloudFilter("", "", true)}
        >
          <Trash2 size={16} />
        </ManagementAction>
      </ManagementToolbar>
    </>
  );
}

/**
 * The content is mounted only while the pane is open, so closing it also drops a form that was
 * left open.
 */
export function CloudNotebookSidebar() {
  const { setState } = useCloudNotesStore();
  const isPhone = useIsMobile();
  // Drawer and column have a flag each, so folding the column on a wide screen does not decide
  // whether the drawer is open on a narrow one.
  const isOpen = useCloudNotes((state) => (isPhone ? state.notebookDrawerOpen : state.notebookPaneOpen));
  const pane = useNotesPane({
    prefKey: "cloudNotesNotebookPaneWidth",
    defaultWidth: 224,
    minWidth: 176,
    maxWidth: 320,
    maxShare: 0.17,
  });
  const closeMobile = () => setState({ notebookDrawerOpen: false });
  // Must stay below the hooks: returning before them would change their number between renders.
  if (!isOpen) return null;
  if (isPhone)
    return (
      <Drawer
        side="left"
        aria-label="笔记本"
        priority={60}
        onClose={closeMobile}
        className="w-[82vw] max-w-80"
      >
        <Content closeMobile={closeMobile} />
      </Drawer>
    );
  // ListPane's header button flips notebookPaneOpen, so this column can be brought back while it
  // is gone.
  return (
    <>
      <nav
        aria-label="笔记本"
        style={pane.style}
        className="flex min-w-40 flex-col border-line border-r bg-panel"
      >
        <Content />
      </nav>
      <PaneResizer label="调整云笔记本栏宽度" pane={pane} />
    </>
  );
}
