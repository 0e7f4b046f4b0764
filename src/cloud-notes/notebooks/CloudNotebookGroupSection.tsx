/*
 * Draws one notebook group: a row that opens and closes it, and below it the group's notebooks.
 * Which groups are open is kept in the store, while renaming is a state of this component and puts
 * a form in place of the row. The row can be dragged to sort the groups, and it takes both groups
 * and notebooks dropped on it. The form for a new notebook belongs to the sidebar, which passes it
 * in.
 */
import type { CloudNotebook, CloudNotebookGroup } from "common/cloud-notes";
import { Folder, FolderOpen, Pencil, Plus, Trash2 } from "lucide-react";
import { type ReactNode, useState } from "react";
import { classes, MenuItem } from "@/core/ui";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";
import { CloudNotebookRow } from "./CloudNotebookRow";
import { CloudSidebarEntry } from "./CloudSidebarEntry";
import {
  DROP_LOOK,
  dragSource,
  dropTarget,
  GROUP_DRAG_TYPE,
  isInLowerHalf,
  NOTEBOOK_DRAG_TYPE,
} from "./dragging";
import { NameForm } from "./NameForm";

interface CloudNotebookGroupSectionProps {
  group: CloudNotebookGroup;
  /**
   * Only those of this group, already picked by the sidebar. The number beside the name is their
   * count, not that of the notes in them.
   */
  notebooks: CloudNotebook[];
  /** The form for a new notebook, while it is meant for this group. */
  form: ReactNode;
  /**
   * Asks the sidebar to show the form here; it then comes back through the form prop.
   */
  openForm(): void;
}

export function CloudNotebookGroupSection({
  group,
  notebooks,
  form,
  openForm,
}: CloudNotebookGroupSectionProps) {
  const store = useCloudNotesStore();
  const { id, name } = group;
  const isExpanded = useCloudNotes((state) => state.expandedGroups.includes(id));
  const [isRenaming, setRenaming] = useState(false);
  // Shared by the row and the open body, so a notebook dropped on either joins this group. No
  // neighbour is named, unlike a drop on a notebook's row.
  const takesNotebook = {
    [NOTEBOOK_DRAG_TYPE]: { take: (movedId: number) => store.moveNotebook(movedId, id) },
  };

  // Opening an open group adds its id a second time, which does no harm: the filter takes out
  // every copy, so [3, 3] becomes [] on one click.
  const expand = (expanded: boolean) =>
    store.setState(({ expandedGroups }) => ({
      expandedGroups: expanded ? [...expandedGroups, id] : expandedGroups.filter((other) => other !== id),
    }));

  // The form is drawn inside the open body, so in a closed group it would stay unseen.
  function addNotebook() {
    expand(true);
    openForm();
  }

  const commands = [
    { label: "新建笔记本", Icon: Plus, run: addNotebook },
    { label: "重命名分组", Icon: Pencil, run: () => setRenaming(true) },
    { label: "删除分组", Icon: Trash2, run: () => store.deleteGroup(group), danger: true },
  ];
  // The longer label goes to the item whose run is addNotebook itself, so wrapping that function
  // in another would lose it.
  const items = (close: () => void) =>
    commands.map(({ label, Icon, run, danger }) => (
      <MenuItem
        key={label}
        label={run === addNotebook ? `在分组${name}中新建笔记本` : undefined}
        icon={<Icon size={14} />}
        danger={danger}
        onSelect={() => {
          // Closes first, since renaming then takes away the row that the menu hangs on.
          close();
          run();
        }}
      >
        {label}
      </MenuItem>
    ));

  return (
    <div>
      {isRenaming ? (
        <NameForm
          kind="分组"
          name={name}
          submit={(next) => store.renameGroup(group, next)}
          close={() => setRenaming(false)}
        />
      ) : (
        <CloudSidebarEntry
          title="拖动分组排序"
          icon={isExpanded ? <FolderOpen size={15} /> : <Folder size={15} />}
          label={name}
          count={notebooks.length}
          button={{
            "aria-label": `${isExpanded ? "收起" : "展开"}分组${name}`,
            "aria-expanded": isExpanded,
            onClick: () => expand(!isExpanded),
          }}
          menu={{ label: `管理分组${name}`, items }}
          {...dragSource(GROUP_DRAG_TYPE, id)}
          {...dropTarget({
            ...takesNotebook,
            [GROUP_DRAG_TYPE]: {
              // The mark and the move use the same test, so the group lands on the side where the
              // mark was shown.
              place: (event) => (isInLowerHalf(event) ? "after" : "before"),
              take: (movedId, event) => store.moveNotebookGroup(movedId, id, isInLowerHalf(event)),
            },
          })}
        />
      )}
      {isExpanded && (
        <div className={classes("rounded-md pb-1 pl-4", DROP_LOOK)} {...dropTarget(takesNotebook)}>
          {notebooks.map((notebook) => (
            <CloudNotebookRow key={notebook.id} notebook={notebook} />
          ))}
          {form ||
            (notebooks.length === 0 && (
              <p className="px-2 py-1.5 text-faint text-xs">拖入笔记本或点击 ＋ 新建</p>
            ))}
        </div>
      )}
    </div>
  );
}
