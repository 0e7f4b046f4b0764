/*
 * Lists what can be done with one note of the stream, below its time, length and reading time.
 * Every entry goes through the same wrapper, which closes the menu and then calls the store. The
 * card that opened the menu owns its open state, so this component only asks to be closed.
 */
import type { QuickNote } from "common/notes";
import { Copy, Link2, PenLine, Pin, PinOff, Tag, Trash2 } from "lucide-react";
import type { RefObject } from "react";
import { LAYERS, Menu, MenuItem, MenuSeparator } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import { countNoteChars, formatNoteTime, readingMinutes } from "./note-facts";

interface CardMenuProps {
  note: QuickNote;
  /**
   * The element that the menu is placed against; the card passes its own button.
   */
  anchor: RefObject<Element | null>;
  onClose(): void;
}

export function CardMenu({ note, anchor, onClose }: CardMenuProps) {
  const store = useNotesStore();
  // One flag for all cards: while an action on any of them is under way, pinning and trashing are
  // disabled here too. Opening, copying and filtering stay available.
  const working = useNotes((state) => state.cardAction !== null);
  const { content, created_at, pinned, tags } = note;
  // Builds a handler for onSelect and runs nothing while rendering. Closing comes first, and the
  // card then drops this menu, but the action still runs, since its closure holds the note and the
  // store.
  const choose = (action: () => void) => () => {
    onClose();
    action();
  };
  return (
    <Menu
      anchor={anchor}
      align="end"
      label="随手记操作"
      priority={LAYERS.menu.priority}
      onClose={onClose}
      className="w-52"
    >
      <div className="px-2 py-1.5 text-faint text-xs tabular-nums">
        <time dateTime={created_at} className="block text-muted">
          {formatNoteTime(created_at)}
        </time>
        {countNoteChars(content)} 字 · 约 {readingMinutes(content)} 分钟
      </div>
      <MenuSeparator />
      <MenuItem icon={<Link2 size={16} />} onSelect={choose(() => store.openNote(note))}>
        查看延伸记录
      </MenuItem>
      <MenuItem icon={<PenLine size={16} />} onSelect={choose(() => store.openNote(note, "edit"))}>
        编辑原记录
      </MenuItem>
      <MenuItem icon={<Copy size={16} />} onSelect={choose(() => store.copyNoteMarkdown(note))}>
        复制 Markdown 正文
      </MenuItem>
      <MenuItem
        icon={pinned ? <PinOff size={16} /> : <Pin size={16} />}
        disabled={working}
        onSelect={choose(() => store.togglePin(note))}
      >
        {pinned ? "取消置顶" : "置顶"}
      </MenuItem>
      {tags.length > 0 && (
        <>
          <MenuSeparator />
          <p className="px-2 py-1 text-faint text-xs">标签</p>
          {tags.map((tag) => (
            <MenuItem key={tag} icon={<Tag size={16} />} onSelect={choose(() => store.selectTagFilter(tag))}>
              {`#${tag}`}
            </MenuItem>
          ))}
        </>
      )}
      <MenuSeparator />
      <MenuItem
        danger
        icon={<Trash2 size={16} />}
        disabled={working}
        onSelect={choose(() => store.trashNote(note))}
      >
        移入回收站
      </MenuItem>
    </Menu>
  );
}
