/*
 * Draws the bar above the document: the save status, and the tools for the open note in a form
 * that depends on the screen. A phone gets a back button and one button for the action sheet, a
 * wide screen the outline button and a "more" button with its menus. Whether something is open
 * lives in the store, so menu items can switch from one menu to another by setting flags.
 */
import type { CloudNote } from "common/cloud-notes";
import { ChevronLeft, Ellipsis, ListTree } from "lucide-react";
import { useRef } from "react";
import { Button, classes, IconButton, Menu, Popover, useIsMobile } from "@/core/ui";
import { CloudNoteLinksMenu } from "../links/CloudNoteLinksMenu";
import type { NoteLinks } from "../links/useNoteLinks";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";
import { CloudNoteMobileActions } from "./CloudNoteMobileActions";
import { MoreMenuItems } from "./MoreMenuItems";
import { useLeaveEditor } from "./useLeaveEditor";

interface DocumentHeaderProps {
  note: CloudNote;
  links: NoteLinks;
  /**
   * Shown beside the attachments entry of the wide menu; 0 shows no number there.
   */
  attachmentCount: number;
}

/**
 * Spread first in an update, so that a key after it wins: `{ ...NO_MENU, moreMenuOpen: true }`
 * opens one menu and closes the other.
 */
const NO_MENU = { moreMenuOpen: false, linksMenuOpen: false };

function SaveStatus() {
  const status = useCloudNotes((state) => state.cloudSaveStatus);
  // Compared with the exact status texts. A status worded differently would appear in the faint
  // colour of an ordinary one.
  const isTrouble = status === "保存失败" || status === "版本冲突";
  return (
    <span className={classes("flex-1 text-xs md:px-2", isTrouble ? "text-danger" : "text-faint")}>
      {status}
    </span>
  );
}

function WideTools({ note, links, attachmentCount }: DocumentHeaderProps) {
  const { setState } = useCloudNotesStore();
  // Anchors both the menu and the links popover, so choosing the links entry makes the popover
  // appear at the same button.
  const more = useRef<HTMLButtonElement>(null);
  // Opening the outline also closes the notebook pane and both menus; closing it changes only its
  // own flag, so the notebook pane does not come back by itself.
  const outlineOpen = useCloudNotes((state) => state.outlineOpen);
  const moreMenuOpen = useCloudNotes((state) => state.moreMenuOpen);
  const linksMenuOpen = useCloudNotes((state) => state.linksMenuOpen);
  // Serves both menus, as clearing the flag of the one that is not open changes nothing.
  const close = () => setState(NO_MENU);
  return (
    <>
      <Button
        kind="quiet"
        icon={<ListTree size={15} />}
        aria-label="文档目录"
        aria-expanded={outlineOpen}
        onClick={() =>
          setState(
            outlineOpen ? { outlineOpen: false } : { ...NO_MENU, outlineOpen: true, notebookPaneOpen: false },
          )
        }
      >
        目录
      </Button>
      <Button
        ref={more}
        kind="quiet"
        icon={<Ellipsis size={15} />}
        aria-label="更多笔记操作"
        aria-haspopup="menu"
        aria-expanded={moreMenuOpen}
        onClick={() => setState({ ...NO_MENU, moreMenuOpen: !moreMenuOpen })}
      >
        更多
      </Button>
      {moreMenuOpen && (
        <Menu anchor={more} align="end" label="更多笔记操作" className="w-52" onClose={close}>
          <MoreMenuItems note={note} linkCount={links.items.length} attachmentCount={attachmentCount} />
        </Menu>
      )}
      {linksMenuOpen && (
        <Popover anchor={more} align="end" label="链接工具菜单" onClose={close}>
          <CloudNoteLinksMenu
            links={links}
            close={close}
            openLinkedItems={() => setState({ ...NO_MENU, linkDialogOpen: true })}
            openRelations={() => setState({ ...NO_MENU, relationsOpen: true })}
            openNotePicker={() => setState({ ...NO_MENU, noteLinkPickerOpen: true })}
          />
        </Popover>
      )}
    </>
  );
}

export function DocumentHeader(props: DocumentHeaderProps) {
  const store = useCloudNotesStore();
  const isPhone = useIsMobile();
  const leaveEditor = useLeaveEditor();
  // The sheet needs `isPhone` as well as this flag, so a flag still set when the window grows wide
  // does not show it there.
  const actionsOpen = useCloudNotes((state) => state.mobileActionsOpen);
  return (
    <header className="flex h-12 shrink-0 items-center gap-1 border-line border-b px-2 max-md:h-[54px]">
      {isPhone && (
        <IconButton label="返回笔记列表" onClick={leaveEditor}>
          <ChevronLeft size={20} />
        </IconButton>
      )}
      <SaveStatus />
      {isPhone ? (
        <IconButton label="更多笔记操作" onClick={() => store.setState({ mobileActionsOpen: !actionsOpen })}>
          <Ellipsis size={18} />
        </IconButton>
      ) : (
        <WideTools {...props} />
      )}
      {isPhone && actionsOpen && <CloudNoteMobileActions note={props.note} />}
    </header>
  );
}
