import { useEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { useStore } from "zustand";
import { classes, useBackDismiss } from "../../ui";
import type { EditorSession } from "../session";
import { keepFocus } from "../toolbar/ToolButton";
import { commandsFor } from "./command-table";
import { dismissFloating } from "./following";
import { runMenuCommand } from "./run-menu-command";

/** The blocks that can be inserted at a "/". The keys that choose in it go to the document. */
export function CommandMenu({ session }: { session: EditorSession }) {
  const menu = useStore(session.view, (view) => view.menu);
  const active = useRef<HTMLDivElement>(null);
  useBackDismiss(menu !== undefined, () => dismissFloating(session), 110);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new active row scrolls into view
  useEffect(() => {
    active.current?.scrollIntoView({ block: "nearest" });
  }, [menu?.active]);
  if (!menu) return null;

  const commands = commandsFor(menu.query);
  return createPortal(
    <div
      role="listbox"
      aria-label="插入内容块"
      data-editor-floating
      data-popover
      style={{ top: menu.top, left: menu.left, maxHeight: menu.maxHeight }}
      onMouseDown={keepFocus}
      className="fixed z-[110] max-h-[min(380px,calc(100dvh-16px))] w-66 overflow-y-auto rounded-lg border border-line bg-raised p-1 shadow-floating"
    >
      <p className="px-2 py-1 text-faint text-xs">基础内容块</p>
      {commands.length === 0 && <p className="px-2 py-2 text-muted text-sm">没有匹配的命令</p>}
      {commands.map((command, index) => {
        const isActive = index === menu.active;
        return (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the document takes the keys while the menu is open
          // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the document
          <div
            key={command.label}
            ref={isActive ? active : undefined}
            role="option"
            aria-selected={isActive}
            onMouseMove={() => isActive || session.view.setState({ menu: { ...menu, active: index } })}
            onClick={() => runMenuCommand(session, command)}
            className={classes(
              "flex cursor-pointer items-center gap-2.5 rounded-md px-2 py-1.5 text-sm max-md:py-3",
              isActive && "bg-hover",
            )}
          >
            <command.icon size={16} className="shrink-0 text-muted" />
            <span className="shrink-0">{command.label}</span>
            <span className="ml-auto truncate text-faint text-xs">{command.hint}</span>
          </div>
        );
      })}
    </div>,
    document.body,
  );
}
