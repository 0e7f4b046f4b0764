import { FileSymlink, Link2, Unlink, Waypoints } from "lucide-react";
import { Link } from "react-router";
import { IconButton } from "@/core/ui";
import { LinkMark } from "./LinkMark";
import { keyOf } from "./link-items";
import type { NoteLinks } from "./useNoteLinks";

interface CloudNoteLinksMenuProps {
  links: NoteLinks;
  close(): void;
  openLinkedItems(): void;
  openRelations(): void;
  openNotePicker(): void;
}

const ROW =
  "flex h-8 w-full min-w-0 items-center gap-2 rounded-md px-2 text-left text-sm hover:bg-hover active:bg-pressed max-md:h-11";

/** The content of the popover under the header. It stays open after an unlink. */
export function CloudNoteLinksMenu(props: CloudNoteLinksMenuProps) {
  const { links, close, openLinkedItems, openRelations, openNotePicker } = props;
  return (
    <div className="w-72 max-w-full p-1">
      <button type="button" className={ROW} onClick={openLinkedItems}>
        <Link2 size={16} className="text-muted" />
        <span className="flex-1">关联待办或日程</span>
        {links.items.length > 0 && <span className="text-faint text-xs">{links.items.length}</span>}
      </button>
      <ul className="max-h-64 overflow-y-auto">
        {links.items.map((item) => (
          <li key={keyOf(item)} className="group flex items-center">
            <Link to={item.address} onClick={close} className={ROW}>
              <LinkMark item={item} />
              <span className="truncate">{item.title}</span>
            </Link>
            <IconButton
              label={`取消关联${item.title}`}
              size="sm"
              onClick={() => links.remove(item)}
              className="md:pointer-fine:not-group-hover:not-focus-visible:opacity-0"
            >
              <Unlink size={14} />
            </IconButton>
          </li>
        ))}
      </ul>
      <hr className="my-1 border-line" />
      <button type="button" className={ROW} onClick={openRelations}>
        <Waypoints size={16} className="text-muted" />
        笔记关联与反向链接
      </button>
      <button type="button" className={ROW} onClick={openNotePicker}>
        <FileSymlink size={16} className="text-muted" />
        插入笔记链接
      </button>
    </div>
  );
}
