/*
 * Shows one menu for all tag rows, at the point where a row was right-clicked. TagRow puts the
 * position and the name into the store, and clearing that entry closes the menu.
 */
import { Merge, Pencil, Trash2 } from "lucide-react";
import { Menu, MenuItem } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";

export function TagMenu() {
  const store = useNotesStore();
  const menu = useNotes((state) => state.tagMenu);
  if (!menu) return null;
  const { name } = menu;
  const close = () => store.setState({ tagMenu: null });
  // The name was taken from the menu before closing clears it. The store's functions are passed
  // bare and called without their object, so they must not rely on "this".
  const choose = (action: (name: string) => void) => () => {
    close();
    action(name);
  };
  return (
    <Menu anchor={menu} label={`标签 ${name}`} onClose={close}>
      <MenuItem icon={<Pencil size={16} />} onSelect={choose(store.renameTag)}>
        重命名
      </MenuItem>
      <MenuItem icon={<Merge size={16} />} onSelect={choose(store.mergeTag)}>
        合并标签
      </MenuItem>
      <MenuItem danger icon={<Trash2 size={16} />} onSelect={choose(store.deleteTag)}>
        删除标签
      </MenuItem>
    </Menu>
  );
}
