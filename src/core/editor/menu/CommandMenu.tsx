/*
 * Shows the commands that match the query in the view's menu state, and nothing while that state
 * is undefined. The query and place come from the code that follows the caret; this component only
 * writes back the active row and runs the chosen command.
 */
import { createPortal } from "react-dom";
import { useStore } from "zustand";
import { keepFocus, LAYERS, ListBox, ListOption, useBackDismiss, useListBox } from "../../ui";
import type { EditorSession } from "../session";
import { commandsFor } from "./command-table";
import { dismissFloating } from "./following";
import { runMenuCommand } from "./run-menu-command";

/** The blocks that can be inserted at a "/". The keys that choose in it go to the document. */
export function CommandMenu({ session }: { session: EditorSession }) {
  const menu = useStore(session.view, (view) => view.menu);
  const commands = menu ? commandsFor(menu.query, session.props) : [];
  const list = useListBox({
    count: commands.length,
    active: menu?.active,
    // Only the active row changes; a new query opens the menu afresh at row 0.
    onActivate: (active) => menu && session.view.setState({ menu: { ...menu, active } }),
    onChoose(index) {
      // With no matches there is no command at any index, and choosing does nothing.
      const command = commands[index];
      if (command) runMenuCommand(session, command);
    },
  });
  useBackDismiss(menu !== undefined, () => dismissFloating(session), LAYERS.menu.priority);
  // Stands below the hooks, which React needs in the same order on each render.
  if (!menu) return null;

  // In the body, no scrolling container of the editor clips the list.
  return createPortal(
    <ListBox
      list={list}
      label="插入内容块"
      data-editor-floating
      data-popover
      style={{ ...menu.place, zIndex: LAYERS.menu.zIndex }}
      onMouseDown={keepFocus}
      className="fixed w-66 overflow-y-auto rounded-lg border border-line bg-raised p-1 shadow-floating"
    >
      <p className="px-2 py-1 text-faint text-xs">基础内容块</p>
      {commands.length === 0 && <p className="px-2 py-2 text-muted text-sm">没有匹配的命令</p>}
      {commands.map((command, index) => (
        <ListOption key={command.label} index={index} className="gap-2.5 text-sm">
          <command.icon size={16} className="shrink-0 text-muted" />
          <span className="shrink-0">{command.label}</span>
          <span className="ml-auto truncate text-faint text-xs">{command.hint}</span>
        </ListOption>
      ))}
    </ListBox>,
    document.body,
  );
}
